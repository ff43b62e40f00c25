/*
 * Turns 32 band samples at a time into 32 samples of sound, by the synthesis filter of ISO/IEC
 * 11172-3. Add moves m_newest back by 64 places; Synthesize then transforms the bands, unfolds the
 * result to 64 values at that place and sums the 1024 values from there on, weighted by the
 * window. Both channels share m_newest, so their histories move in step. The tables are constant
 * and shared by all objects; what lasts between calls is in the histories and m_newest.
 */
#include "audioformats/mp3_synthesis.h"

#include "audioformats/fourier_tables.h"

#include <algorithm>
#include <cstdint>
#include <cstring>

namespace {

constexpr int kBands = 32;
constexpr int kStep = 2 * kBands; // what each call adds to the history
constexpr int kWindow = 16 * kStep;
// Add steps back before it writes, so the first call lands at 1088 - 64 = 1024, and its window
// ends exactly with the 2048 values of a history.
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

using Floats = float __attribute__((vector_size(16))); // every processor has such
constexpr int kAtOnce = 4;

struct Tables {
    // What a band and its mirror image add to the even values of the cosine transform, and to the odd ones.
    float even[kBands / 2][kBands / 2];
    float odd[kBands / 2][kBands / 2];
    // 512 weights are enough for 1024 values of history, as Window reads only half of these.
    float window[kWindow / 2];

    Tables()
    {
        FourierTables turn;
        turn.Init(7);
        // The product reaches 31 * 31 = 961. A cosine repeats after a full turn, so the remainder
        // finds the same value inside the table.
        const auto cosine = [&](int band, int value) { return float(turn.cosine[(2 * band + 1) * value % turn.size]); };
        for (int band = 0; band < kBands / 2; band++) {
            for (int i = 0; i < kBands / 2; i++) {
                even[band][i] = cosine(band, 2 * i);
                odd[band][i] = cosine(band, 2 * i + 1);
            }
        }
        // Goes up to the middle, 256, which is its own mirror image. The sign turns in the
        // mirrored half except at multiples of 64: entry 1 is -1, so window[1] is -1/65536 and
        // window[511] is 1/65536. Entry 0 has no partner, since 512 would be behind the end.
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
    // Built by the first call; the language lets other threads wait until that is done.
    static const Tables tables;
    return tables;
}

void AddProduct(Floats& sum, const float* a, const float* b)
{
    Floats x, y;
    // Copying works from any address; reading through a Floats pointer would need one that is a
    // multiple of 16.
    memcpy(&x, a, sizeof x);
    memcpy(&y, b, sizeof y);
    sum += x * y;
}

void AddProduct(Floats& sum, float a, const float* b)
{
    Floats y;
    memcpy(&y, b, sizeof y);
    sum += a * y;
}

// A cosine transform of 32 points. Vector units take plain sums faster than a clever order of them.
void Transform(const Tables& tables, const float* bands, float* out)
{
    constexpr int kParts = kBands / 2 / kAtOnce;
    Floats even[kParts]{}, odd[kParts]{};
    // Band 31 - b has the same cosines as band b at even values and the negative ones at odd
    // values. So the sum of both serves the even values and their difference the odd ones, with 16
    // * 32 products instead of 32 * 32.
    for (int band = 0; band < kBands / 2; band++) {
        const float sum = bands[band] + bands[kBands - 1 - band];
        const float difference = bands[band] - bands[kBands - 1 - band];
        for (int part = 0; part < kParts; part++) {
            AddProduct(even[part], sum, tables.even[band] + part * kAtOnce);
            AddProduct(odd[part], difference, tables.odd[band] + part * kAtOnce);
        }
    }
    for (int part = 0; part < kParts; part++) {
        // Indices from 4 on choose from the second vector: low becomes e0 o0 e1 o1, high e2 o2 e3
        // o3. Part 1 thus fills out[8] to out[15].
        const Floats low = __builtin_shufflevector(even[part], odd[part], 0, 4, 1, 5);
        const Floats high = __builtin_shufflevector(even[part], odd[part], 2, 6, 3, 7);
        memcpy(out + 2 * part * kAtOnce, &low, sizeof low);
        memcpy(out + (2 * part + 1) * kAtOnce, &high, sizeof high);
    }
}

// The standard wants 64 values, which repeat the 32 of the transform.
void Spread(const float* transformed, float* history)
{
    // Place i wants the cosine sum number 16 + i, but only 0 to 31 exist. Number 32 is 0; behind
    // it they run backwards with the sign turned, so that i = 17 takes -transformed[31]. From
    // number 64, at i = 48, they run forwards again, still negative.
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
    for (int i = 0; i < kBands; i += kAtOnce) {
        Floats sum{};
        // Each part covers two steps of 64 values: the first half of the newer and the second half
        // of the older. out[0] adds history[0] * window[0], history[96] * window[32], history[128]
        // * window[64] and so on, 16 products in all.
        for (int part = 0; part < 8; part++) {
            AddProduct(sum, history + part * 128 + i, window + part * 64 + i);
            AddProduct(sum, history + part * 128 + 96 + i, window + part * 64 + 32 + i);
        }
        memcpy(out + i, &sum, sizeof sum);
    }
}

void Synthesize(const Tables& tables, const float* bands, float* history, float* out)
{
    float transformed[kBands];
    Transform(tables, bands, transformed);
    // Has to come before Window, whose sums begin with these newest 64 values.
    Spread(transformed, history);
    Window(tables.window, history, out);
}

} // namespace

LMP3Synthesis::LMP3Synthesis()
{
    // Twice the window, so that the values have to be moved only once in 16 calls.
    for (std::vector<float>& history : m_history)
        history.resize(2 * kWindow);
    m_newest = kStart;
}

void LMP3Synthesis::Reset()
{
    // Otherwise up to 15 earlier steps would still sound in what is added next.
    for (std::vector<float>& history : m_history)
        std::ranges::fill(history, 0.f);
    m_newest = kStart;
}

void LMP3Synthesis::Add(const float* left, const float* right, float* out)
{
    const Tables& tables = GetTables();
    m_newest -= kStep;
    // No room is left in front. The 1024 values at the start move to the upper half, and the new
    // ones go to 960 to 1023, right before them.
    if (m_newest < 0) {
        for (std::vector<float>& history : m_history)
            std::copy_n(history.begin(), kWindow, history.begin() + kWindow);
        m_newest += kWindow;
    }

    float samples[2][kBands];
    Synthesize(tables, left, m_history[0].data() + m_newest, samples[0]);
    if (right)
        Synthesize(tables, right, m_history[1].data() + m_newest, samples[1]);
    // samples[1] is not filled in this case. One channel puts 32 values into out, two put 64.
    if (!right) {
        std::copy_n(samples[0], kBands, out);
        return;
    }
    for (int i = 0; i < kBands; i++) {
        out[2 * i] = samples[0][i];
        out[2 * i + 1] = samples[1][i];
    }
}
