// All pictures of a film, beside a plain loop over FFmpeg's decoder with as many threads, and the first picture after a
// seek. Run each by itself to compare the memory; the film is yours:
//
//     FILM=film.mp4 bench_film_reader --benchmark_filter=Pictures --benchmark_repetitions=5

#include "media/ffmpeg_codecs.h"
#include "media/reader/open_media.h"
#include "platform/ffmpeg/ffmpeg.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <sys/resource.h>

namespace {

std::string Film()
{
    const char* path = getenv("FILM");
    return path ? path : "film.mp4";
}

// The count is that of the last round. It should be equal for both ways of reading, or their times
// do not compare.
void ReportMemory(benchmark::State& state, int64_t pictures)
{
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    state.counters["pictures"] = double(pictures);
    state.counters["most MB"] = double(usage.ru_maxrss) / 1024;
}

void PicturesOfAPlainLoop(benchmark::State& state)
{
    const platform::FFmpegLibrary& ffmpeg = *platform::GetFFmpegLibrary();
    int64_t pictures = 0;
    for (auto _ : state) {
        int error;
        const auto file = platform::OpenMediaFile(Film(), error);
        // Some formats tell too little about their streams in the header, so FFmpeg reads a few
        // packets ahead to fill in the rest.
        if (!file || ffmpeg.avformat_find_stream_info(file.get(), nullptr) < 0)
            return state.SkipWithError("no film");
        const int index = ffmpeg.av_find_best_stream(file.get(), AVMEDIA_TYPE_VIDEO, -1, -1, nullptr, 0);
        const AVCodecParameters* parameters = file->streams[index]->codecpar;
        const AVCodec* decoder = ffmpeg.avcodec_find_decoder(parameters->codec_id);
        const platform::FFmpegPtr<AVCodecContext> codec(ffmpeg.avcodec_alloc_context3(decoder));
        // Copies what the container knows about the stream, such as the size and the codec's extra
        // data, without which many films cannot be decoded.
        ffmpeg.avcodec_parameters_to_context(codec.get(), parameters);
        // Has to be set before avcodec_open2, which starts the threads.
        codec->thread_count = ChooseCodecThreadCount(parameters->codec_id);
        ffmpeg.avcodec_open2(codec.get(), decoder, nullptr);

        const platform::FFmpegPtr<AVPacket> packet(ffmpeg.av_packet_alloc());
        const platform::FFmpegPtr<AVFrame> frame(ffmpeg.av_frame_alloc());
        // Set back in each round, so that the count is for one reading of the film.
        pictures = 0;
        for (bool has_ended = false; !has_ended;) {
            // Decoders hold pictures back, to put them in order and to keep their threads busy. At
            // the end of the file a null packet makes them give out the rest, so the loop goes
            // round once more instead of stopping at once.
            has_ended = ffmpeg.av_read_frame(file.get(), packet.get()) < 0;
            if (has_ended || packet->stream_index == index)
                ffmpeg.avcodec_send_packet(codec.get(), has_ended ? nullptr : packet.get());
            // One packet may yield no picture or several, so all that are ready are fetched before
            // the next is sent.
            while (ffmpeg.avcodec_receive_frame(codec.get(), frame.get()) == 0)
                ++pictures;
            // Packets of sound and other streams are read too, and must be released just like
            // those that were decoded.
            ffmpeg.av_packet_unref(packet.get());
        }
    }
    ReportMemory(state, pictures);
}

void Pictures(benchmark::State& state)
{
    LNullTaskProgress progress;
    int64_t pictures = 0;
    for (auto _ : state) {
        const LVideoSource film = OpenVideoSource(progress, Film());
        if (!film.IsValid())
            return state.SkipWithError("no film");
        LVideoFrame frame;
        for (pictures = 0; film->ReadFrame(progress, frame, kNoTimeLimit);)
            ++pictures;
    }
    ReportMemory(state, pictures);
}

void OpeningAndPictureAfterASeek(benchmark::State& state)
{
    LNullTaskProgress progress;
    for (auto _ : state) {
        // Opened anew in each round, so that each seek starts from a fresh source and not from
        // where the last one ended.
        const LVideoSource film = OpenVideoSource(progress, Film());
        LVideoFrame frame;
        if (!film->Seek(film->GetDuration() / 2) || !film->ReadFrame(progress, frame, kNoTimeLimit))
            return state.SkipWithError("no picture");
    }
}

// Real time, because the decoder works in threads of its own, whose work the processor time of the
// main thread leaves out.
BENCHMARK(PicturesOfAPlainLoop)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(Pictures)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(OpeningAndPictureAfterASeek)->Unit(benchmark::kMillisecond)->UseRealTime();

} // namespace
