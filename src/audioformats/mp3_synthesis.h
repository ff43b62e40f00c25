#pragma once

#include <vector>

// The last step of decoding: 32 frequency bands, each with a sample, become 32 samples in time.
class LMP3Synthesis {
public:
    LMP3Synthesis();

    // Both channels at once; for one, right is null. The output is interleaved.
    void Add(const float* left, const float* right, float* out);
    void Reset();

private:
    std::vector<float> m_history[2]; // what the window slides over, the newest first
    int m_newest;
};
