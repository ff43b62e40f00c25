#pragma once

#include <array>

// Speech of mobile telephones, GSM 06.10 full rate: each frame is 20 milliseconds.
class LGsmDecoder {
public:
    static constexpr int kSamples = 160; // of a frame

    // What a frame says, in the order in which it does.
    struct Frame {
        std::array<int, 8> filter;
        struct Part {
            int lag;
            int gain;
            int grid;
            int largest;
            std::array<int, 13> pulses;
        };
        std::array<Part, 4> parts;
    };

    // A frame's numbers one after the other, from a function that reads one of so many bits.
    template<class ReadBits>
    static Frame ReadFrame(ReadBits read)
    {
        constexpr int kFilterBits[] = {6, 6, 5, 5, 4, 4, 3, 3};
        Frame frame;
        for (int i = 0; i < 8; i++)
            frame.filter[i] = read(kFilterBits[i]);
        for (Frame::Part& part : frame.parts) {
            part.lag = read(7);
            part.gain = read(2);
            part.grid = read(2);
            part.largest = read(6);
            for (int& pulse : part.pulses)
                pulse = read(3);
        }
        return frame;
    }

    void DecodeFrame(const Frame& frame, float* out);

private:
    static constexpr int kPart = 40, kLongestLag = 120;

    void Excite(const Frame::Part& part);
    void Synthesize(const std::array<int, 8>& ratios, const int* in, int count, float*& out);

    std::array<int, kLongestLag + kPart> m_excitation{}; // the last ones, and those of the current part behind them
    int m_lag = 40;
    std::array<int, 8> m_log_ratios{}; // the filter of the frame before
    std::array<int, 9> m_filter{};
    int m_output = 0;
};
