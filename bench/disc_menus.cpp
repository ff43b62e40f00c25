// What the Disc Menu Creator does for each letter that is typed. It should be seen within 50 milliseconds.

#include "authoring/menucreator/menu_editor.h"
#include "platform/graphics/desktop.h"

#include <benchmark/benchmark.h>

static void TypedLetter(benchmark::State& state)
{
    platform::prepareGraphicsWithoutWindows();
    LMovieManager movie;
    movie.is_blu_ray = true;
    // Title sets count from 1. Forty long names give the menus plenty of text to lay out.
    for (int i = 1; i <= 40; i++)
        movie.GetTitleSet(i).name = LFormat("Film %d, with a name so long that the page has no room for all of it", i);
    MenuEditor editor(movie);
    editor.Choose(editor.GetTemplates()[state.range(0)].get());
    state.SetLabel(editor.GetChosen()->name);
    LImageBuffer page, preview;
    // The last digit runs from 0 to 9 and starts again, so each round has a text that differs from
    // the one before but is equally long.
    for (int letter = 0; auto _ : state) {
        std::string title = "Holidays " + std::to_string(letter++ % 10);
        editor.ShortenToFit(MenuEditor::kTitle, title);
        editor.SetText(MenuEditor::kTitle, title);
        editor.BuildPages();
        editor.DrawPage(page);
        page.ScaleTo(preview, 1088, 612, false, LScaleMethod::Smooth);
    }
}
// The argument is the index of a template: the first two are measured, and the label tells which
// is which.
BENCHMARK(TypedLetter)->DenseRange(0, 1)->Unit(benchmark::kMillisecond);
