/*
 * Keeps the two host values in a container of their own and passes every other chunk to the
 * derived class through LoadChunk.
 */
#include "sound/plugins/sound_plugin.h"

enum : uint16_t { kCommon = 0x1000, kHostFlag = 0x2000, kHostValue = 0x3000 };

void LSoundPlugin::SaveSettings(LSdfWriter& file) const
{
    file.BeginChunk(kCommon, LSdfKind::Container);
    file.WriteByteChunk(kHostFlag, m_host_flag);
    file.WriteIntChunk(kHostValue, m_host_value);
    file.EndChunk();
}

void LSoundPlugin::LoadSettings(LSdfReader& file, LSdfChunkIterator chunk)
{
    for (; chunk; chunk.Next()) {
        if (chunk->id != kCommon) {
            LoadChunk(chunk);
            continue;
        }
        // A value whose chunk is absent keeps what it had before.
        for (LSdfChunkIterator inner(file, *chunk); inner; inner.Next()) {
            if (inner->id == kHostFlag)
                inner.ReadByte(m_host_flag);
            else if (inner->id == kHostValue)
                inner.ReadInt(m_host_value);
        }
    }
}
