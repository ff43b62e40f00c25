// Lists and trees with as many rows as there are files on a full disc. A frame must take less than 16 ms.

#include "platform/ui/item_view.h"
#include "platform/ui/application.h"

#include <benchmark/benchmark.h>
#include <cstdlib>
#include <optional>
#include <random>

using platform::Item;
using platform::ItemView;

namespace {

std::string name(int64_t number)
{
    return "Track " + std::to_string(number) + " of the collection.mp3";
}

// A window with an ItemView, filled and painted once before the constructor returns. As a tree it
// has one expanded root, to which parent points, and all rows go below it; as a list it has three
// columns, and parent stays null.
class Shown {
public:
    explicit Shown(bool tree, int64_t rows = 0)
    {
        // Keeps a platform that the caller has chosen, as the 0 forbids overwriting. It must come
        // before the application is created, which is when Qt reads the variable.
        setenv("QT_QPA_PLATFORM", "offscreen", 0);
        platform::Application::shared();
        window = std::make_shared<platform::Window>(platform::Rect{0, 0, 1000, 700}, platform::kTitled);
        window->setContentView(std::make_shared<platform::View>());
        view = std::make_shared<ItemView>(platform::Rect{0, 0, 1000, 700}, ItemView::Options{.isTree = tree});
        window->contentView()->addSubview(view);
        if (tree) {
            parent = &view->insert(nullptr, 0, {"disc"});
            view->expand(*parent);
        } else {
            view->setColumns(
                {{.title = "Name", .width = 300}, {.title = "Path", .stretches = true}, {.title = "Time"}});
        }
        // Showing, filling and handling the events here keeps the first layout and painting out of
        // the measured loops.
        window->makeKeyAndOrderFront();
        add(rows);
        handleEvents();
    }

    // Adds the rows as one batch between beginUpdates and endUpdates. addLive calls addOne
    // directly, without this bracket.
    void add(int64_t rows)
    {
        view->beginUpdates();
        for (int64_t i = 0; i < rows; ++i)
            addOne();
        view->endUpdates();
    }

    void addOne()
    {
        // Counts first, so names start at 1 and count - 1 is the index at the list's end: the
        // third row goes to index 2. In a tree insertSorted finds the place itself.
        ++count;
        if (parent)
            view->insertSorted(parent, {name(count)});
        else
            view->insert(nullptr, int(count) - 1, {name(count), "/home/somebody/Music/" + name(count), "3:45"});
    }

    static void handleEvents() { platform::Application::shared().dispatchPendingEvents(); }

    std::shared_ptr<platform::Window> window;
    std::shared_ptr<ItemView> view;
    Item* parent = nullptr;
    int64_t count = 0;
};

// The time for a row must not grow with the number of rows.
void fill(benchmark::State& state, bool tree)
{
    for (auto _ : state) {
        state.PauseTiming();
        // An optional, so that building and destroying the window both fall into paused stretches.
        // Only adding the rows and handling the events that follow are timed.
        std::optional<Shown> shown(std::in_place, tree);
        state.ResumeTiming();
        shown->add(state.range(0));
        shown->handleEvents();
        state.PauseTiming();
        shown.reset();
        state.ResumeTiming();
    }
    // If the time for a row stays the same, the items per second are alike for 1000, 10000 and
    // 100000 rows.
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

// Rows that come while the window lives on, as from a progress window.
void addLive(benchmark::State& state)
{
    // The argument is only the number of rows at the start; each pass leaves one more.
    Shown shown(false, state.range(0));
    for (auto _ : state) {
        shown.addOne();
        shown.handleEvents();
    }
}

void scroll(benchmark::State& state, bool tree)
{
    Shown shown(tree, 100000);
    // In a tree the view's own items are just the root, so the rows are taken from its children.
    const auto& rows = shown.parent ? shown.parent->children() : shown.view->items();
    // Default seed: the same jumps in every run.
    std::mt19937 random;
    for (auto _ : state) {
        shown.view->scrollTo(*rows[random() % rows.size()]);
        shown.handleEvents();
    }
}

void selectAll(benchmark::State& state)
{
    Shown shown(false, 100000);
    for (auto _ : state) {
        shown.view->selectAll();
        shown.view->deselectAll();
    }
}

void sort(benchmark::State& state)
{
    Shown shown(false, 100000);
    for (auto _ : state) {
        // From the second pass on, only the front row is out of order, so this mostly times a list
        // that is nearly sorted.
        shown.view->sort();
        state.PauseTiming();
        shown.view->setText(*shown.view->items().front(), 0, "z"); // it isn't sorted any more
        state.ResumeTiming();
    }
}

// Each is asked for its row and goes, as when the user removes what is selected.
void removeSelected(benchmark::State& state)
{
    for (auto _ : state) {
        state.PauseTiming();
        // Removing uses the rows up, so each pass needs a new window with 100,000 of them.
        Shown shown(false, 100000);
        shown.view->selectAll();
        state.ResumeTiming();
        shown.view->beginUpdates();
        for (const std::shared_ptr<Item>& item : shown.view->selectedItems()) {
            // Asked while earlier rows are already gone and the update is still open, so finding a
            // row's number in a changing list is part of the time.
            benchmark::DoNotOptimize(item->row());
            shown.view->remove(*item);
        }
        shown.view->endUpdates();
    }
}

} // namespace

BENCHMARK_CAPTURE(fill, list, false)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(fill, tree, true)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);
BENCHMARK(addLive)->Arg(1000)->Arg(100000);
BENCHMARK_CAPTURE(scroll, list, false)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(scroll, tree, true)->Unit(benchmark::kMillisecond);
BENCHMARK(selectAll)->Unit(benchmark::kMillisecond);
BENCHMARK(sort)->Unit(benchmark::kMillisecond);
// One pass; otherwise the library would repeat the long preparation until it has enough measured
// time.
BENCHMARK(removeSelected)->Unit(benchmark::kMillisecond)->Iterations(1);
