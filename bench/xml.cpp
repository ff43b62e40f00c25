#include "foundation/xml/xml_node.h"

#include <benchmark/benchmark.h>
#include <libxml/parser.h>
#include <libxml/tree.h>

namespace {

// A project with 100,000 nodes: folders of files, as a large data disc has them.
std::string MakeProject()
{
    LXmlNode project("project");
    for (int folder = 0; folder < 1000; folder++) {
        LXmlNode& node = project.AddChild("folder");
        node.SetAttribute("name", LFormat("Holidays %d", folder));
        for (int file = 0; file < 99; file++) {
            LXmlNode& child = node.AddChild("file");
            child.SetAttribute("name", LFormat("picture %d & more.jpg", file));
            child.SetAttribute(
                "path", LFormat("/home/somebody/Pictures/Holidays %d/picture %d & more.jpg", folder, file));
            child.SetAttribute("size", LFormat("%d", file * 100'000));
        }
    }
    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    project.Write(text);
    return text;
}

const std::string kProject = MakeProject();

void ReadOurs(benchmark::State& state)
{
    for (auto _ : state) {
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
        std::string text;
        for (const LXmlNode* child = document.FirstChild(); child; child = child->NextSibling())
            child->Write(text);
        benchmark::DoNotOptimize(text);
    }
    state.SetBytesProcessed(int64_t(state.iterations() * kProject.size()));
}

void WriteLibxml2(benchmark::State& state)
{
    xmlDoc* const document = xmlReadMemory(kProject.data(), int(kProject.size()), nullptr, nullptr, 0);
    for (auto _ : state) {
        xmlChar* text = nullptr;
        int size = 0;
        xmlDocDumpMemory(document, &text, &size);
        xmlFree(text);
    }
    xmlFreeDoc(document);
    state.SetBytesProcessed(int64_t(state.iterations() * kProject.size()));
}

} // namespace

BENCHMARK(ReadOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(ReadLibxml2)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteOurs)->Unit(benchmark::kMillisecond);
BENCHMARK(WriteLibxml2)->Unit(benchmark::kMillisecond);
