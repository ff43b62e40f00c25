/*
 * Measures how fast LXmlNode and libxml2 read and write the same XML text. The text is generated
 * once, before main, and all four benchmarks share it unchanged. The readers build and free a
 * whole tree in each pass. The writers parse once before their loops and then send that tree to
 * /dev/null again and again, so no disc takes part. All of them count the size of the source text
 * as their bytes, which makes the rates comparable.
 */
#include "foundation/files/file.h"
#include "foundation/texts/long_string.h"
#include "foundation/xml/xml_node.h"

#include <benchmark/benchmark.h>
#include <libxml/parser.h>
#include <libxml/tree.h>

namespace {

// A project with 100,000 nodes: folders of files, as a large data disc has them.
std::string MakeProject()
{
    LStringLongTemplate<char> text = std::string("<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<project>\n");
    // 1000 folders with 99 files each: 1000 + 99,000 nodes below the root.
    for (int folder = 0; folder < 1000; folder++) {
        text.AppendFormat("\t<folder name=\"Holidays %d\">\n", folder);
        for (int file = 0; file < 99; file++) {
            // The &amp; in both attributes gives the readers entities to decode and the writers
            // characters to escape.
            text.AppendFormat("\t\t<file name=\"picture %d &amp; more.jpg\" path=\"/home/somebody/Pictures/Holidays "
                              "%d/picture %d &amp; more.jpg\" size=\"%d\"/>\n",
                file, folder, file, file * 100'000);
        }
        text += "\t</folder>\n";
    }
    return text + "</project>\n";
}

const std::string kProject = MakeProject();

void ReadOurs(benchmark::State& state)
{
    for (auto _ : state) {
        // Declared inside the loop, so freeing the tree is timed, as xmlFreeDoc is below.
        LXmlNode document;
        std::string error;
        document.Parse(kProject, error);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kProject.size()));
}

void ReadLibxml2(benchmark::State& state)
{
    for (auto _ : state)
        xmlFreeDoc(xmlReadMemory(kProject.data(), int(kProject.size()), nullptr, nullptr, 0));
    state.SetBytesProcessed(int64_t(state.iterations() * kProject.size()));
}

void WriteOurs(benchmark::State& state)
{
    LXmlNode document;
    std::string error;
    document.Parse(kProject, error);
    for (auto _ : state) {
        LFile file;
        // Opened in each pass, since xmlSaveFile opens its file each time as well.
        file.Open("/dev/null", O_WRONLY);
        document.SaveToFile(file);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kProject.size()));
}

void WriteLibxml2(benchmark::State& state)
{
    // Parsed outside the loop and freed after it, so only saving is timed.
    xmlDoc* const document = xmlReadMemory(kProject.data(), int(kProject.size()), nullptr, nullptr, 0);
    for (auto _ : state)
        xmlSaveFile("/dev/null", document);
    xmlFreeDoc(document);
    state.SetBytesProcessed(int64_t(state.iterations() * kProject.size()));
}

} // namespace

BENCHMARK(ReadOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadLibxml2)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteLibxml2)->Unit(benchmark::kMillisecond);
