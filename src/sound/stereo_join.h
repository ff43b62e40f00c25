#pragma once

#include "sound/sound_source.h"

// Two sounds as one in stereo: the first on the left, the second on the right, each mixed to one channel. It lasts
// until both are over. An input that failed is silent; only when both did there is an error.
class LStereoJoinSource : public LSoundSourceBase {
public:
    LStereoJoinSource(const LSoundSource& left, const LSoundSource& right);

    void Read(float* buffer, int64_t frames) override;
    LSoundTime GetPosition() const override { return m_left->GetPosition(); }
    LSoundTime GetLength() const override;
    void Seek(LSoundTime frame) override;
    bool IsPending() const override { return m_left->IsPending() || m_right->IsPending(); }

private:
    LSoundSource m_left;
    LSoundSource m_right;
};
