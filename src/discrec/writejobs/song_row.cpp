#include "discrec/writejobs/song_row.h"

#include "discrec/writejobs/track_source.h"
#include "sound/seekable_source.h"

#include <algorithm>

// Files of one format, one behind the other. What has been read is closed.
class SongRow::JoinedFiles : public LSeekableSource {
public:
    explicit JoinedFiles(const LSoundSource& first)
        : LSeekableSource(first->GetSampleRate(), first->GetChannels(), first->GetPeak())
    {
    }

    bool Suits(const LSoundSource& next) const
    {
        return next->GetSampleRate() == GetSampleRate() && next->GetChannels() == GetChannels() &&
               next->GetPeak() == GetPeak();
    }
    void Add(const LSoundSource& source)
    {
        m_parts.push_back({source, m_length});
        m_length += source->GetLength();
    }

    LSoundTime GetLength() const override { return m_length; }

private:
    struct Part {
        LSoundSource source;
        LSoundTime start;
    };

    int64_t ReadFrom(LSoundTime place, int64_t frames, float* out) override
    {
        while (m_parts.size() > 1 && place >= m_parts[1].start)
            m_parts.pop_front();
        const Part& part = m_parts.front();
        const int64_t count = m_parts.size() > 1 ? std::min(frames, m_parts[1].start - place) : frames;
        if (part.source->GetPosition() != place - part.start)
            part.source->Seek(place - part.start);
        part.source->Read(out, count);
        return count;
    }

    std::deque<Part> m_parts;
    LSoundTime m_length = 0;
};

// A song between two cuts. What is wrong with it shows in its own file.
class SongRow::PartOfRow : public LSoundSourceBase {
public:
    // The cuts are those in the files.
    PartOfRow(const LSoundSource& row, const LSoundSource& file, LSoundTime start, LSoundTime end)
        : LSoundSourceBase(row->GetSampleRate(), row->GetChannels(), row->GetPeak())
        , m_row(row)
        , m_file(file)
        , m_file_length(end - start)
        , m_start(start * row->GetSampleRate() / file->GetSampleRate())
        , m_end(end * row->GetSampleRate() / file->GetSampleRate())
    {
    }

    uint8_t GetError() const override { return m_file->GetError(); }
    bool HasGaps() const override
    {
        const LSoundTime tolerance = m_file->GetSampleRate() / 10; // some formats tell their length roughly
        return m_file->HasGaps() || m_file->GetLength() + tolerance < m_file_length;
    }
    void Read(float* buffer, int64_t frames) override { m_row->Read(buffer, frames); }
    LSoundTime GetPosition() const override { return m_row->GetPosition() - m_start; }
    LSoundTime GetLength() const override { return m_end - m_start; }
    void Seek(LSoundTime frame) override { m_row->Seek(m_start + frame); }

private:
    const LSoundSource m_row, m_file;
    const LSoundTime m_file_length;
    const LSoundTime m_start, m_end;
};

void SongRow::OpenFile(LTaskProgress& progress)
{
    const LAudioCDTrack& track = m_tracks[m_opened++];
    File file{.result = LTaskResult::Failed, .kept = LKeptFile(track.path)};
    file.result = OpenTrackFile(progress, track, file.source);
    if (m_without_pause && file.result == LTaskResult::Done && !file.source->IsPending()) {
        if (!m_files.empty() && m_files.back().files && m_files.back().files->Suits(file.source)) {
            file.files = m_files.back().files;
            file.row = m_files.back().row;
        } else {
            file.files = std::make_shared<JoinedFiles>(file.source);
            file.row = MakeDiscSound(LSoundSource(file.files));
        }
        file.start = file.files->GetLength();
        file.files->Add(file.source);
        file.end = file.files->GetLength();
    }
    m_files.push_back(std::move(file));
}

// The filters read ahead, so behind the end of the song there has to be the next one.
bool SongRow::IsNextNeeded() const
{
    constexpr LSoundTime kAhead = 1 << 14;
    const File &song = m_files.front(), &last = m_files.back();
    return m_opened < m_tracks.size() && song.files && last.files == song.files &&
           last.end - song.end < kAhead + song.source->GetSampleRate();
}

SongRow::Song SongRow::OpenNext(LTaskProgress& progress)
{
    if (!m_files.empty())
        m_files.pop_front();
    if (m_files.empty())
        OpenFile(progress);
    while (IsNextNeeded())
        OpenFile(progress);

    const File& file = m_files.front();
    Song song{.result = file.result, .file = file.kept, .source = file.source};
    if (file.files)
        song.source = LSoundSource(std::make_shared<PartOfRow>(file.row, file.source, file.start, file.end));
    else if (file.result == LTaskResult::Done)
        song.source = MakeDiscSound(file.source);
    return song;
}
