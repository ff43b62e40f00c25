#pragma once

#include <cstdint>
#include <vector>

struct AVPacket;

// Where decoding can begin in a file of pictures alone, which tells no times: they are counted.
class KeyPictures {
public:
    struct Place {
        int64_t position; // in the file
        int64_t time;     // when the first picture is shown that comes from there, in the steps of the stream
    };

    void Note(const AVPacket& packet, int codec_id); // each one, from the first on
    Place FindBefore(int64_t time) const;

private:
    std::vector<Place> m_places = {{0, 0}};
    int64_t m_time = 0;            // of the pictures that have come
    bool m_may_need_older = false; // pictures that come now, but are shown before the last key picture
};
