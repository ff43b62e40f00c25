/*
 * Draws video pictures with OpenGL in a window of its own that is embedded in the view's widget. A
 * picture comes as three planes, one of brightness and two of colour; show() loads them into
 * textures and sets the factors with which the fragment shader turns them into red, green and
 * blue. begin() must succeed before other OpenGL calls, as it makes the context current and builds
 * the program on first use. The textures and the place are kept, so an exposed window can be drawn
 * again without a new picture.
 */
#include "platform/ui/video_surface.h"

#include "platform/ui/view_qt.h"

#include <QGuiApplication>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <QOpenGLFunctions>
#include <QWindow>
#include <algorithm>

namespace platform {

namespace {

// The first row of a picture is its top, but OpenGL counts upwards, so y is flipped for the
// textures: corner (0, 1) lands at the top left, (-1, 1), and reads place (0, 0).
constexpr char kCorners[] = R"(
attribute vec2 corner;
varying vec2 place;
void main()
{
    place = vec2(corner.x, 1.0 - corner.y);
    gl_Position = vec4(corner * 2.0 - 1.0, 0.0, 1.0);
})";

// Colours are stored around the middle of a byte, 128 / 255 = 0.50196, so a grey pixel has u and v
// near 0 and its three results equal y.
constexpr char kColors[] = R"(
#ifdef GL_ES
precision mediump float;
#endif
varying vec2 place;
uniform sampler2D brightness, blue, red;
uniform vec4 shares; // of red in red, of both in green, of blue in blue
uniform vec3 range;  // black, the factors of brightness and of colours
void main()
{
    float y = (texture2D(brightness, place).r - range.x) * range.y;
    float u = (texture2D(blue, place).r - 0.50196) * range.z;
    float v = (texture2D(red, place).r - 0.50196) * range.z;
    gl_FragColor = vec4(y + shares.x * v, y - shares.y * u - shares.z * v, y + shares.w * u, 1.0);
})";

QSurfaceFormat surfaceFormat()
{
    QSurfaceFormat format;
    format.setSwapInterval(0); // the main thread has more to do than to wait for the screen
    return format;
}

GLuint compile(QOpenGLFunctions& gl)
{
    const GLuint program = gl.glCreateProgram();
    for (const auto& [kind, text] : {std::pair(GL_VERTEX_SHADER, kCorners), std::pair(GL_FRAGMENT_SHADER, kColors)}) {
        const GLuint shader = gl.glCreateShader(GLenum(kind));
        const char* lines = text;
        gl.glShaderSource(shader, 1, &lines, nullptr);
        gl.glCompileShader(shader);
        gl.glAttachShader(program, shader);
        // An attached shader is only marked here and stays until the program lets go of it.
        gl.glDeleteShader(shader);
    }
    // Has to come before linking to take effect; draw() relies on location 0.
    gl.glBindAttribLocation(program, 0, "corner");
    gl.glLinkProgram(program);
    GLint is_linked = 0;
    gl.glGetProgramiv(program, GL_LINK_STATUS, &is_linked);
    // A shader that failed to compile makes linking fail too, so this one check covers both. 0
    // tells begin() to give up.
    return is_linked ? program : 0;
}

} // namespace

class VideoSurface::Screen : public QWindow {
public:
    Screen()
    {
        setSurfaceType(QSurface::OpenGLSurface);
        setFormat(surfaceFormat());
        // Lets the mouse through, so this window does not take events meant for what is around it.
        setFlag(Qt::WindowTransparentForInput);
    }

    bool show(const VideoPlanes& picture, const Rect& place)
    {
        if (!begin())
            return false;
        QOpenGLFunctions& gl = *m_context.functions();
        // glTexSubImage2D can only refill a texture of the same size, so a new size needs new
        // storage.
        const bool is_new = m_size != QSize(picture.width, picture.height);
        m_size = {picture.width, picture.height};
        gl.glPixelStorei(GL_UNPACK_ALIGNMENT, 1);
        for (int plane = 0; plane < 3; plane++) {
            const int half = plane > 0;
            // The colour planes have half the size, rounded up: a picture 5 wide has 5 bytes of
            // brightness and (5 + 1) >> 1 = 3 of each colour in a row.
            const int width = (picture.width + half) >> half, height = (picture.height + half) >> half;
            gl.glActiveTexture(GLenum(GL_TEXTURE0 + plane));
            gl.glBindTexture(GL_TEXTURE_2D, m_textures[size_t(plane)]);
            // Rows can be padded. A pixel is one byte here, so bytes per row serve as the length
            // in pixels; the alignment of 1 keeps OpenGL from rounding that up.
            gl.glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(picture.bytesPerRow[size_t(plane)]));
            if (is_new)
                gl.glTexImage2D(GL_TEXTURE_2D, 0, GL_LUMINANCE, width, height, 0, GL_LUMINANCE, GL_UNSIGNED_BYTE,
                    picture.data[size_t(plane)]);
            else
                gl.glTexSubImage2D(
                    GL_TEXTURE_2D, 0, 0, 0, width, height, GL_LUMINANCE, GL_UNSIGNED_BYTE, picture.data[size_t(plane)]);
        }
        if (picture.hasHDColors)
            gl.glUniform4f(gl.glGetUniformLocation(m_program, "shares"), 1.5748f, 0.1873f, 0.4681f, 1.8556f);
        else
            gl.glUniform4f(gl.glGetUniformLocation(m_program, "shares"), 1.402f, 0.3441f, 0.7141f, 1.772f);
        // In the limited range byte 16 becomes 0 and byte 235 becomes (235 - 16) / 255 * 255 / 219
        // = 1.
        if (picture.isFullRange)
            gl.glUniform3f(gl.glGetUniformLocation(m_program, "range"), 0, 1, 1);
        else
            gl.glUniform3f(gl.glGetUniformLocation(m_program, "range"), 16 / 255.f, 255 / 219.f, 255 / 224.f);
        m_place = place;
        draw();
        return gl.glGetError() == GL_NO_ERROR;
    }

private:
    bool begin()
    {
        if (!m_context.isValid()) {
            m_context.setFormat(surfaceFormat());
            if (!m_context.create())
                return false;
        }
        if (!m_context.makeCurrent(this))
            return false;
        // A program means the textures are set up as well. After a failure it is still 0, so the
        // next call tries again.
        if (m_program)
            return true;
        QOpenGLFunctions& gl = *m_context.functions();
        m_program = compile(gl);
        if (!m_program)
            return false;
        gl.glUseProgram(m_program);
        gl.glGenTextures(3, m_textures.data());
        for (int plane = 0; const char* name : {"brightness", "blue", "red"}) {
            gl.glBindTexture(GL_TEXTURE_2D, m_textures[size_t(plane)]);
            // Clamping keeps the linear filter from mixing in the opposite edge. The default
            // minifying filter wants mipmaps, which are not made, and the texture would then not
            // be usable.
            for (const GLenum side : {GL_TEXTURE_WRAP_S, GL_TEXTURE_WRAP_T})
                gl.glTexParameteri(GL_TEXTURE_2D, side, GL_CLAMP_TO_EDGE);
            for (const GLenum filter : {GL_TEXTURE_MIN_FILTER, GL_TEXTURE_MAG_FILTER})
                gl.glTexParameteri(GL_TEXTURE_2D, filter, GL_LINEAR);
            // Ties each sampler to the texture unit that show() fills for the same plane.
            gl.glUniform1i(gl.glGetUniformLocation(m_program, name), plane++);
        }
        return true;
    }

    void draw()
    {
        static constexpr float kPlaces[] = {0, 0, 1, 0, 0, 1, 1, 1};
        QOpenGLFunctions& gl = *m_context.functions();
        gl.glClearColor(0, 0, 0, 1);
        // Clearing ignores the viewport, so what lies around the picture turns black.
        gl.glClear(GL_COLOR_BUFFER_BIT);
        // OpenGL measures y from the bottom: in a window 100 high, a place with y 10 and height 50
        // ends at 60 and starts at 100 - 60 = 40.
        gl.glViewport(int(m_place.x), height() - int(m_place.bottom()), int(m_place.width), int(m_place.height));
        gl.glVertexAttribPointer(0, 2, GL_FLOAT, GL_FALSE, 0, kPlaces);
        gl.glEnableVertexAttribArray(0);
        gl.glDrawArrays(GL_TRIANGLE_STRIP, 0, 4);
        m_context.swapBuffers(this);
    }

    void exposeEvent(QExposeEvent*) override
    {
        // Before the first picture m_size is empty and there is nothing to draw.
        if (isExposed() && !m_size.isEmpty() && begin())
            draw();
    }

    QOpenGLContext m_context;
    GLuint m_program = 0;
    std::array<GLuint, 3> m_textures = {};
    QSize m_size; // of the picture in the textures
    Rect m_place;
};

VideoSurface::VideoSurface(const Rect& frame) : VideoSurface(frame, new Screen) {}

VideoSurface::VideoSurface(const Rect& frame, Screen* screen)
    : View(frame,
          [screen] {
              auto peer = std::make_unique<Peer>();
              // The container takes ownership of the window, so m_screen is a bare pointer that is
              // valid as long as the widget lives.
              peer->widget.reset(QWidget::createWindowContainer(screen));
              return peer;
          }())
    , m_screen(screen)
{
}

bool VideoSurface::isFast()
{
    // Worked out once and then kept, since it takes a context of its own to ask.
    static const bool is_fast = [] {
        if (QGuiApplication::platformName() == "offscreen")
            return false;
        QOffscreenSurface surface;
        surface.create();
        QOpenGLContext context;
        if (!context.create() || !context.makeCurrent(&surface))
            return false;
        const auto* const text = reinterpret_cast<const char*>(context.functions()->glGetString(GL_RENDERER));
        const QString renderer = QString::fromLatin1(text).toLower();
        context.doneCurrent();
        constexpr const char* kPrograms[] = {"llvmpipe", "softpipe", "swrast", "software"}; // slower than painting
        // If the driver gives no name, the string is empty and the answer is no.
        return !renderer.isEmpty() && std::ranges::none_of(kPrograms,
                                          [&](const char* name) { return renderer.contains(QLatin1String(name)); });
    }();
    return is_fast;
}

bool VideoSurface::show(const VideoPlanes& picture, const Rect& place)
{
    return m_screen->show(picture, place);
}

} // namespace platform
