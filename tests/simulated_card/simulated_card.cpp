// Stands in for a graphics card that decodes HEVC. libva loads it as a driver when LIBVA_DRIVERS_PATH names its folder
// and LIBVA_DRIVER_NAME is "simulated". Its pictures come from SIMULATED_CARD_PICTURES, a file of raw NV12 pictures of
// SIMULATED_CARD_SIZE (640x360), by their number in the film, which has one key frame. SIMULATED_CARD_FAIL_AFTER=30
// lets it fail from the 31st picture on.
#include <va/va_backend.h>
#include <va/va_dec_hevc.h>

#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <vector>

namespace {

struct Surface {
    int width, height;
    std::vector<char> pixels; // NV12
};

struct Buffer {
    VABufferType type;
    std::vector<char> data;
};

std::mutex lock;
std::map<unsigned, Surface> surfaces;
std::map<unsigned, Buffer> buffers;
unsigned next_id = 1;

FILE* pictures;
int picture_width, picture_height; // of the file's
int fail_after = -1;
int decoded = 0;

unsigned target;
int picture_number;

VAStatus Unimplemented()
{
    return VA_STATUS_ERROR_UNIMPLEMENTED;
}
VAStatus NothingToDo()
{
    return VA_STATUS_SUCCESS;
}

VAStatus ListProfiles(VADriverContextP, VAProfile* list, int* count)
{
    list[0] = VAProfileHEVCMain;
    *count = 1;
    return VA_STATUS_SUCCESS;
}

VAStatus ListEntrypoints(VADriverContextP, VAProfile, VAEntrypoint* list, int* count)
{
    list[0] = VAEntrypointVLD;
    *count = 1;
    return VA_STATUS_SUCCESS;
}

VAStatus GetAttributes(VADriverContextP, VAProfile, VAEntrypoint, VAConfigAttrib* list, int count)
{
    for (int i = 0; i < count; i++)
        list[i].value = list[i].type == VAConfigAttribRTFormat ? VA_RT_FORMAT_YUV420 : VA_ATTRIB_NOT_SUPPORTED;
    return VA_STATUS_SUCCESS;
}

VAStatus CreateConfig(VADriverContextP, VAProfile, VAEntrypoint, VAConfigAttrib*, int, VAConfigID* id)
{
    *id = next_id++;
    return VA_STATUS_SUCCESS;
}

VAStatus CreateContext(VADriverContextP, VAConfigID, int, int, int, VASurfaceID*, int, VAContextID* id)
{
    *id = next_id++;
    return VA_STATUS_SUCCESS;
}

VAStatus GetSurfaceAttributes(VADriverContextP, VAConfigID, VASurfaceAttrib* list, unsigned* count)
{
    constexpr struct {
        VASurfaceAttribType type;
        int value;
    } kAll[] = {{VASurfaceAttribPixelFormat, VA_FOURCC_NV12}, {VASurfaceAttribMinWidth, 16},
        {VASurfaceAttribMinHeight, 16}, {VASurfaceAttribMaxWidth, 8192}, {VASurfaceAttribMaxHeight, 8192}};
    for (unsigned i = 0; list && i < std::size(kAll); i++) {
        list[i].type = kAll[i].type;
        list[i].flags = VA_SURFACE_ATTRIB_GETTABLE | VA_SURFACE_ATTRIB_SETTABLE;
        list[i].value.type = VAGenericValueTypeInteger;
        list[i].value.value.i = kAll[i].value;
    }
    *count = std::size(kAll);
    return VA_STATUS_SUCCESS;
}

VAStatus CreateSurfaces(VADriverContextP, unsigned, unsigned width, unsigned height, VASurfaceID* ids, unsigned count,
    VASurfaceAttrib*, unsigned)
{
    std::lock_guard guard(lock);
    for (unsigned i = 0; i < count; i++) {
        ids[i] = next_id++;
        surfaces[ids[i]] = {int(width), int(height), std::vector<char>(width * height * 3 / 2)};
    }
    return VA_STATUS_SUCCESS;
}

VAStatus DestroySurfaces(VADriverContextP, VASurfaceID* ids, int count)
{
    std::lock_guard guard(lock);
    for (int i = 0; i < count; i++)
        surfaces.erase(ids[i]);
    return VA_STATUS_SUCCESS;
}

VAStatus CreateBuffer(
    VADriverContextP, VAContextID, VABufferType type, unsigned size, unsigned count, void* data, VABufferID* id)
{
    std::lock_guard guard(lock);
    Buffer& buffer = buffers[*id = next_id++];
    buffer = {type, std::vector<char>(size * count)};
    if (data)
        memcpy(buffer.data.data(), data, buffer.data.size());
    return VA_STATUS_SUCCESS;
}

VAStatus MapBuffer(VADriverContextP, VABufferID id, void** data)
{
    std::lock_guard guard(lock);
    *data = buffers[id].data.data();
    return VA_STATUS_SUCCESS;
}

VAStatus DestroyBuffer(VADriverContextP, VABufferID id)
{
    std::lock_guard guard(lock);
    buffers.erase(id);
    return VA_STATUS_SUCCESS;
}

VAStatus BeginPicture(VADriverContextP, VAContextID, VASurfaceID id)
{
    target = id;
    return VA_STATUS_SUCCESS;
}

VAStatus RenderPicture(VADriverContextP, VAContextID, VABufferID* ids, int count)
{
    std::lock_guard guard(lock);
    for (int i = 0; i < count; i++) {
        const Buffer& buffer = buffers[ids[i]];
        if (buffer.type == VAPictureParameterBufferType)
            picture_number =
                reinterpret_cast<const VAPictureParameterBufferHEVC*>(buffer.data.data())->CurrPic.pic_order_cnt;
    }
    return VA_STATUS_SUCCESS;
}

VAStatus EndPicture(VADriverContextP, VAContextID)
{
    std::lock_guard guard(lock);
    if (fail_after >= 0 && decoded++ >= fail_after)
        return VA_STATUS_ERROR_DECODING_ERROR;
    Surface& surface = surfaces[target];
    fseek(pictures, long(picture_number) * picture_width * picture_height * 3 / 2, SEEK_SET);
    for (int y = 0; y < picture_height * 3 / 2; y++) {
        const int row = y < picture_height ? y : surface.height + y - picture_height;
        if (fread(&surface.pixels[size_t(row) * surface.width], picture_width, 1, pictures) != 1)
            return VA_STATUS_ERROR_DECODING_ERROR;
    }
    return VA_STATUS_SUCCESS;
}

VAStatus ListImageFormats(VADriverContextP, VAImageFormat* list, int* count)
{
    list[0] = {};
    list[0].fourcc = VA_FOURCC_NV12;
    list[0].byte_order = VA_LSB_FIRST;
    list[0].bits_per_pixel = 12;
    *count = 1;
    return VA_STATUS_SUCCESS;
}

// An image has the number of the buffer that holds its pixels.
VAStatus CreateImage(VADriverContextP context, VAImageFormat* format, int width, int height, VAImage* image)
{
    *image = {};
    image->format = *format;
    image->width = width;
    image->height = height;
    image->data_size = width * height * 3 / 2;
    image->num_planes = 2;
    image->pitches[0] = image->pitches[1] = width;
    image->offsets[1] = width * height;
    CreateBuffer(context, 0, VAImageBufferType, image->data_size, 1, nullptr, &image->buf);
    image->image_id = image->buf;
    return VA_STATUS_SUCCESS;
}

VAStatus GetImage(VADriverContextP, VASurfaceID surface, int, int, unsigned, unsigned, VAImageID image)
{
    std::lock_guard guard(lock);
    buffers[image].data = surfaces[surface].pixels;
    return VA_STATUS_SUCCESS;
}

} // namespace

extern "C" VAStatus __vaDriverInit_1_17(VADriverContextP context)
{
    const char* size = getenv("SIMULATED_CARD_SIZE");
    const char* path = getenv("SIMULATED_CARD_PICTURES");
    if (!size || !path || sscanf(size, "%dx%d", &picture_width, &picture_height) != 2 ||
        !(pictures = fopen(path, "rb")))
        return VA_STATUS_ERROR_UNKNOWN;
    if (const char* count = getenv("SIMULATED_CARD_FAIL_AFTER"))
        fail_after = atoi(count);

    context->version_major = 1;
    context->version_minor = 17;
    context->max_profiles = context->max_entrypoints = context->max_attributes = context->max_image_formats =
        context->max_subpic_formats = context->max_display_attributes = 8;
    context->str_vendor = "simulated";

    VADriverVTable& table = *context->vtable;
    for (auto* entry = reinterpret_cast<void**>(&table); entry < reinterpret_cast<void**>(table.reserved); entry++)
        *entry = reinterpret_cast<void*>(Unimplemented);
    for (auto* entry : {reinterpret_cast<void**>(&table.vaTerminate), reinterpret_cast<void**>(&table.vaDestroyConfig),
             reinterpret_cast<void**>(&table.vaDestroyContext), reinterpret_cast<void**>(&table.vaUnmapBuffer),
             reinterpret_cast<void**>(&table.vaSyncSurface)})
        *entry = reinterpret_cast<void*>(NothingToDo);
    table.vaQueryConfigProfiles = ListProfiles;
    table.vaQueryConfigEntrypoints = ListEntrypoints;
    table.vaGetConfigAttributes = GetAttributes;
    table.vaCreateConfig = CreateConfig;
    table.vaCreateContext = CreateContext;
    table.vaQuerySurfaceAttributes = GetSurfaceAttributes;
    table.vaCreateSurfaces2 = CreateSurfaces;
    table.vaDestroySurfaces = DestroySurfaces;
    table.vaCreateBuffer = CreateBuffer;
    table.vaMapBuffer = MapBuffer;
    table.vaDestroyBuffer = DestroyBuffer;
    table.vaBeginPicture = BeginPicture;
    table.vaRenderPicture = RenderPicture;
    table.vaEndPicture = EndPicture;
    table.vaQueryImageFormats = ListImageFormats;
    table.vaCreateImage = CreateImage;
    table.vaGetImage = GetImage;
    table.vaDestroyImage = DestroyBuffer;
    return VA_STATUS_SUCCESS;
}
