#include "audioformats/mp3_synthesis.h"

#include "audioformats/fourier_tables.h"

#include <algorithm>
#include <cstdint>

namespace {

constexpr int kBands = 32;
constexpr int kStep = 2 * kBands; // what each call adds to the history
constexpr int kWindow = 16 * kStep;
constexpr int kStart = kWindow + kStep;

// The first half of the window of ISO/IEC 11172-3, in 1/65536; the other is its mirror image.
constexpr int32_t kWindowHalf[] = {0, -1, -1, -1, -1, -1, -1, -2, -2, -2, -2, -3, -3, -4, -4, -5, -5, -6, -7, -7, -8,
    -9, -10, -11, -13, -14, -16, -17, -19, -21, -24, -26, -29, -31, -35, -38, -41, -45, -49, -53, -58, -63, -68, -73,
    -79, -85, -91, -97, -104, -111, -117, -125, -132, -139, -147, -154, -161, -169, -176, -183, -190, -196, -202, -208,
    213, 218, 222, 225, 227, 228, 228, 227, 224, 221, 215, 208, 200, 189, 177, 163, 146, 127, 106, 83, 57, 29, -2, -36,
    -72, -111, -153, -197, -244, -294, -347, -401, -459, -519, -581, -645, -711, -779, -848, -919, -991, -1064, -1137,
    -1210, -1283, -1356, -1428, -1498, -1567, -1634, -1698, -1759, -1817, -1870, -1919, -1962, -2001, -2032, -2057,
    -2075, -2085, -2087, -2080, -2063, 2037, 2000, 1952, 1893, 1822, 1739, 1644, 1535, 1414, 1280, 1131, 970, 794, 605,
    402, 185, -45, -288, -545, -814, -1095, -1388, -1692, -2006, -2330, -2663, -3004, -3351, -3705, -4063, -4425, -4788,
    -5153, -5517, -5879, -6237, -6589, -6935, -7271, -7597, -7910, -8209, -8491, -8755, -8998, -9219, -9416, -9585,
    -9727, -9838, -9916, -9959, -9966, -9935, -9863, -9750, -9592, -9389, -9139, -8840, -8492, -8092, -7640, -7134,
    6574, 5959, 5288, 4561, 3776, 2935, 2037, 1082, 70, -998, -2122, -3300, -4533, -5818, -7154, -8540, -9975, -11455,
    -12980, -14548, -16155, -17799, -19478, -21189, -22929, -24694, -26482, -28289, -30112, -31947, -33791, -35640,
    -37489, -39336, -41176, -43006, -44821, -46617, -48390, -50137, -51853, -53534, -55178, -56778, -58333, -59838,
    -61289, -62684, -64019, -65290, -66494, -67629, -68692, -69679, -70590, -71420, -72169, -72835, -73415, -73908,
    -74313, -74630, -74856, -74992, 75038};

struct Complex {
    float real, imaginary;
};

struct Tables {
    Complex turn[kBands / 2];  // of the transform
    Complex half_turn[kBands]; // behind it
    int order[kBands];
    float window[kWindow / 2];

    Tables()
    {
        FourierTables transform, behind;
        transform.Init(5);
        behind.Init(7);
        for (int i = 0; i < kBands / 2; i++)
            turn[i] = {float(transform.cosine[i]), -float(transform.sine[i])};
        for (int i = 0; i < kBands; i++)
            half_turn[i] = {float(behind.cosine[i]), -float(behind.sine[i])};

        // The cosine transform takes even samples forwards and odd ones backwards.
        for (int i = 0; i < kBands; i++) {
            const int place = int(transform.reversed[i]);
            order[i] = place < kBands / 2 ? 2 * place : 2 * (kBands - 1 - place) + 1;
        }
        for (int i = 0; i <= kWindow / 4; i++) {
            const float value = float(kWindowHalf[i]) / 65536;
            window[i] = value;
            if (i > 0)
                window[kWindow / 2 - i] = i % 64 != 0 ? -value : value;
        }
    }
};

const Tables& GetTables()
{
    static const Tables tables;
    return tables;
}

// Two cosine transforms of 32 points in one Fourier transform: one channel is its real part, the other the imaginary.
void Transform(const Tables& tables, const float* left, const float* right, float* left_out, float* right_out)
{
    Complex z[kBands];
    for (int i = 0; i < kBands; i++)
        z[i] = {left[tables.order[i]], right[tables.order[i]]};
    for (int half = 1; half < kBands; half *= 2) {
        for (int start = 0; start < kBands; start += 2 * half) {
            for (int i = 0; i < half; i++) {
                const Complex turn = tables.turn[i * (kBands / 2 / half)];
                Complex& a = z[start + i];
                Complex& b = z[start + i + half];
                const Complex turned = {b.real * turn.real - b.imaginary * turn.imaginary,
                    b.real * turn.imaginary + b.imaginary * turn.real};
                b = {a.real - turned.real, a.imaginary - turned.imaginary};
                a = {a.real + turned.real, a.imaginary + turned.imaginary};
            }
        }
    }
    left_out[0] = z[0].real;
    right_out[0] = z[0].imaginary;
    for (int i = 1; i <= kBands / 2; i++) {
        const Complex a = z[i], b = z[kBands - i], turn = tables.half_turn[i];
        const Complex l = {(a.real + b.real) / 2, (a.imaginary - b.imaginary) / 2};
        const Complex r = {(a.imaginary + b.imaginary) / 2, (b.real - a.real) / 2};
        left_out[kBands - i] = -(l.real * turn.imaginary + l.imaginary * turn.real);
        right_out[kBands - i] = -(r.real * turn.imaginary + r.imaginary * turn.real);
        left_out[i] = l.real * turn.real - l.imaginary * turn.imaginary;
        right_out[i] = r.real * turn.real - r.imaginary * turn.imaginary;
    }
}

// The standard wants 64 values, which repeat the 32 of the transform.
void Spread(const float* transformed, float* history)
{
    for (int i = 0; i < 16; i++)
        history[i] = transformed[16 + i];
    history[16] = 0;
    for (int i = 17; i < 48; i++)
        history[i] = -transformed[48 - i];
    for (int i = 48; i < 64; i++)
        history[i] = -transformed[i - 48];
}

void Window(const float* window, const float* history, float* out)
{
    std::fill_n(out, kBands, 0.f);
    for (int part = 0; part < 8; part++) {
        for (int i = 0; i < kBands; i++) {
            out[i] += history[part * 128 + i] * window[part * 64 + i] +
                      history[part * 128 + 96 + i] * window[part * 64 + 32 + i];
        }
    }
}

} // namespace

LMP3Synthesis::LMP3Synthesis()
{
    for (std::vector<float>& history : m_history)
        history.resize(2 * kWindow);
    m_newest = kStart;
}

void LMP3Synthesis::Reset()
{
    for (std::vector<float>& history : m_history)
        std::ranges::fill(history, 0.f);
    m_newest = kStart;
}

void LMP3Synthesis::Add(const float* left, const float* right, float* out)
{
    const Tables& tables = GetTables();
    m_newest -= kStep;
    if (m_newest < 0) {
        for (std::vector<float>& history : m_history)
            std::copy_n(history.begin(), kWindow, history.begin() + kWindow);
        m_newest += kWindow;
    }

    float transformed[2][kBands];
    Transform(tables, left, right ? right : left, transformed[0], transformed[1]);
    float samples[2][kBands];
    for (int channel = 0; channel < (right ? 2 : 1); channel++) {
        float* const history = m_history[channel].data() + m_newest;
        Spread(transformed[channel], history);
        Window(tables.window, history, samples[channel]);
    }
    if (!right) {
        std::copy_n(samples[0], kBands, out);
        return;
    }
    for (int i = 0; i < kBands; i++) {
        out[2 * i] = samples[0][i];
        out[2 * i + 1] = samples[1][i];
    }
}
