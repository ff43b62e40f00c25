/*
 * Shows a modal dialog with a tab for each category of tasks, and starts or installs the programs
 * that do them. The tab's label is the key: ShowCategory looks up programs and tasks by it and
 * fills a fixed set of controls, made once for the largest category. A click goes through
 * OnCommand to RunSuiteProgram, which counts the use and then runs the program, or installs it and
 * looks again by timer until it is there. Programs and tasks are pointers into the list of
 * RelatedPrograms, which has to outlive the dialog. Usage counts and the last tab are kept in the
 * settings.
 */
#include "services/suite_launcher.h"

#include "foundation/counters.h"
#include "foundation/network/service_hosts.h"
#include "foundation/settings/settings.h"
#include "foundation/system/open_url.h"
#include "foundation/texts/format.h"
#include "foundation/texts/text_utilities.h"
#include "painting/gui_font.h"
#include "platform/base/loop.h"
#include "services/companion_program.h"
#include "services/web_pages.h"
#include "services/web_queries.h"
#include "windows/content_view.h"
#include "windows/dialogs/dialog.h"

#include <algorithm>
#include <ctime>
#include <vector>

namespace {

// Controls of one kind are numbered on from their first, so the gaps are limits: from 300 to 320
// there is room for 20 programs in a category before titles and descriptions share numbers, and
// the featured links have to stay below 300.
enum : int32_t {
    kTabs = 101,
    kSearchText = 105,
    kSearch = 106,
    kMoreSoftware = 108,
    kNewsletter = 110,
    kDiscounts = 112,
    kFeaturedHeading = 200,
    kFirstFeatured = 201,
    kFirstTitle = 300, // these three: one for each program
    kFirstDescription = 320,
    kFirstButton = 340,
    kTabChosen = 5012,
};

constexpr const char* kSection = "SuiteUsage";
constexpr size_t kMostFeatured = 3;

// Both pointers lead into the list of RelatedPrograms; nothing is copied or owned.
struct Task {
    const RelatedProgram* program;
    const char* text;
};

// In the order in which the list first names them, which becomes the order of the tabs. The search
// compares the text, not the pointers, so equal labels at different places give one tab.
std::vector<const char*> Categories()
{
    std::vector<const char*> categories;
    for (const RelatedProgram& program : RelatedPrograms())
        for (const RelatedTask& task : program.tasks)
            if (std::ranges::find(categories, std::string_view(task.category)) == categories.end())
                categories.push_back(task.category);
    return categories;
}

std::vector<Task> TasksIn(std::string_view category)
{
    std::vector<Task> tasks;
    for (const RelatedProgram& program : RelatedPrograms())
        for (const RelatedTask& task : program.tasks)
            if (task.category == category)
                tasks.push_back({&program, task.text});
    return tasks;
}

// What is missing comes first.
std::vector<const RelatedProgram*> ProgramsIn(std::string_view category)
{
    std::vector<const RelatedProgram*> programs;
    // TasksIn goes through the list program by program, so the tasks of one program stand together
    // and a look at the last entry is enough to keep out duplicates.
    for (const Task& task : TasksIn(category))
        if (programs.empty() || programs.back() != task.program)
            programs.push_back(task.program);
    // Stable, so that both groups keep the order of the list: with A installed and B and C
    // missing, A B C becomes B C A.
    std::ranges::stable_partition(
        programs, [](const RelatedProgram* program) { return !IsRelatedProgramInstalled(*program); });
    return programs;
}

// The number of rows the dialog needs, whichever tab is chosen.
size_t MostProgramsInACategory()
{
    size_t most = 0;
    for (const char* category : Categories())
        most = std::max(most, ProgramsIn(category).size());
    return most;
}

// How often what was used; it stays on this computer.
void CountSuiteUsage(const RelatedProgram& program, const std::string& tab, const std::string& task)
{
    // Depends on the state before the click has any effect, so this has to run before the program
    // is installed.
    const char* const counter = IsRelatedProgramInstalled(program) ? "ar" : "ai";
    LSettings::SetInt(kSection, counter, LSettings::GetInt(kSection, counter) + 1);
    // The entries are numbered from 1 without gaps, one for each combination of program, tab and
    // task. The search ends at the matching entry or at the first empty one, which is filled in.
    // With 1 and 2 taken by other combinations, the new one becomes 3. A gap would end the search
    // too early and could give a combination a second entry.
    for (int number = 1;; number++) {
        const LSettingsKey link(LFormat("%s/Links/%d/", kSection, number));
        const std::string known = link.GetString("lk");
        if (known.empty()) {
            link.SetString("lk", program.package);
            link.SetString("lt", tab);
            link.SetString("lf", task);
        } else if (known != program.package || link.GetString("lt") != tab || link.GetString("lf") != task) {
            continue;
        }
        // Reached by a known entry as well as by one just filled in, so the first use is counted
        // too.
        link.SetString("lc", LFormat("%d", LStringToInt64(link.GetString("lc")) + 1));
        return;
    }
}

class SuiteLauncherDialog : public LDialog {
public:
    explicit SuiteLauncherDialog(const std::string& tab) : m_first_tab(tab), m_opened_at(time(nullptr)) {}

private:
    void OnInitDialog() override
    {
        SetTitle("More Programs");
        CreateTabView(kTabs);
        const std::vector<const char*> categories = Categories();
        TabInsertTabs(kTabs, categories);
        CreateItems();
        PlaceItems();
        CenterOnParent();
        if (m_first_tab.empty())
            m_first_tab = LSettings::GetString("Settings", "SelectedTab", "Audio");
        // A label that no category has, such as one stored before the list changed, leads to the
        // first tab.
        const auto tab = std::ranges::find(categories, m_first_tab);
        TabSelect(kTabs, tab == categories.end() ? 0 : int32_t(tab - categories.begin()));
        // The command is set after the first selection, so the first category is shown by hand in
        // the next line.
        TabSetCommand(kTabs, kTabChosen);
        ShowCategory();
    }

    void CreateItems()
    {
        const LGuiFont bold = CreateScaledFont({.bold = true});
        // Rows for the largest category; ShowPrograms hides those that a smaller one doesn't need.
        for (size_t i = 0; i < m_most_programs; i++) {
            CreateStaticText(kFirstTitle + int32_t(i));
            SetItemFont(GetItem(kFirstTitle + int32_t(i)), bold);
            CreateStaticText(kFirstDescription + int32_t(i));
            CreatePushButton(kFirstButton + int32_t(i), "");
        }
        CreateStaticText(kFeaturedHeading, "Featured Tasks");
        SetItemFont(GetItem(kFeaturedHeading), bold);
        for (size_t i = 0; i < kMostFeatured; i++)
            CreateHyperLink(kFirstFeatured + int32_t(i), "");
        // Without a web site the search and the links aren't created. PlaceItems notices by the
        // missing kSearch and leaves out their space.
        if (LServiceHosts().webSite.empty())
            return;
        CreateTextInput(kSearchText);
        TextInputSetPrompt(kSearchText, "Search for more software");
        CreatePushButton(kSearch, "Search");
        CreateHyperLink(kMoreSoftware, "See more of our software");
        CreateHyperLink(kNewsletter, "Subscribe to our newsletter");
        CreateHyperLink(kDiscounts, "See the latest discounts for purchase");
    }

    void PlaceItems()
    {
        const int32_t width = LCharactersWide(*this, 85), margin = LCharactersWide(*this, 1.25f);
        const int32_t gap = LCharactersHigh(*this, 0.59f), line = LCharactersHigh(*this, 1.23f);
        const int32_t left = 3 * margin, right = width - 3 * margin;
        // The label changes between the two when a program gets installed, so the wider one
        // decides.
        const int32_t button_width = std::max(GetPushButtonWidth(kRun), GetPushButtonWidth(kInstall));
        int32_t y = gap + line + 2 * gap;
        for (size_t i = 0; i < m_most_programs; i++) {
            const int32_t text_width = right - button_width - margin - left;
            SetItemRect(kFirstTitle + int32_t(i), left, y, text_width, line);
            SetItemRect(kFirstDescription + int32_t(i), left, y + line, text_width, line);
            // A row is two lines high and the button one, so half a line above centres it: with a
            // line of 16 the button reaches from 8 to 24 of 32.
            SetItemRect(kFirstButton + int32_t(i), right - button_width, y + line / 2, button_width, line);
            y += 2 * line + gap;
        }
        y += gap;
        SetItemRect(kFeaturedHeading, left, y, right - left, line);
        // y grows within the call, so the first link comes one line below the heading and the
        // others follow.
        for (size_t i = 0; i < kMostFeatured; i++)
            SetItemRect(kFirstFeatured + int32_t(i), left, y += line, right - left, line);
        y += line + 2 * gap;
        // Placed after its contents, because its height is known only now: it reaches from the top
        // gap down to y.
        SetItemRect(kTabs, margin, gap, width - 2 * margin, y - gap);
        y += gap;
        if (GetItem(kSearch)) {
            const int32_t search_width = LCharactersWide(*this, 12.5f);
            SetItemRect(kSearchText, margin, y, width - 3 * margin - search_width, line);
            SetItemRect(kSearch, width - margin - search_width, y, search_width, line);
            y += gap;
            for (int32_t link : {kMoreSoftware, kNewsletter, kDiscounts})
                SetItemRect(link, margin, y += line, width - 2 * margin, line);
            y += line + gap;
        }
        SetWindowSize(width, y);
    }

    // The tabs were made from Categories(), so the label can be looked up as a category.
    std::string Category() const { return TabGetLabel(kTabs, TabGetCurrent(kTabs)); }

    void ShowCategory()
    {
        m_programs = ProgramsIn(Category()); // their places stay, whatever is installed meanwhile
        ShowPrograms();
        m_featured = TasksIn(Category());
        // Drops tasks at random until three are left; the rest keep their order. Five tasks take
        // two draws, the first among five and the second among four. The choice is made anew
        // whenever a tab is shown.
        while (m_featured.size() > kMostFeatured)
            m_featured.erase(m_featured.begin() + ptrdiff_t(size_t(LRandom()) % m_featured.size()));
        for (size_t i = 0; i < kMostFeatured; i++) {
            const int32_t link = kFirstFeatured + int32_t(i);
            ShowItem(link, i < m_featured.size());
            if (i < m_featured.size()) {
                StaticTextSetText(link, m_featured[i].text);
                SetItemToolTip(link, LFormat("Click to run %s", m_featured[i].program->title), {});
            }
        }
    }

    // Refreshes texts and buttons without sorting again, so a program that has just been installed
    // stays in its row and only its button changes. Rows past the end of m_programs are hidden.
    void ShowPrograms()
    {
        for (size_t i = 0; i < m_most_programs; i++) {
            const int32_t title = kFirstTitle + int32_t(i), description = kFirstDescription + int32_t(i);
            const int32_t button = kFirstButton + int32_t(i);
            for (int32_t item : {title, description, button})
                ShowItem(item, i < m_programs.size());
            if (i >= m_programs.size())
                continue;
            const RelatedProgram& program = *m_programs[i];
            const bool is_installed = IsRelatedProgramInstalled(program);
            StaticTextSetText(title, LFormat("%s (%s)", program.title, program.role));
            StaticTextSetText(description, program.description);
            ButtonSetText(button, is_installed ? kRun : kInstall);
            SetItemToolTip(
                button, LFormat(is_installed ? "Click to run %s" : "Click to install and run %s", program.title), {});
        }
    }

    void OnActivate() override // perhaps from the software centre
    {
        // The rows exist only once OnInitDialog has made them.
        if (IsInitialised())
            ShowPrograms();
    }

    void OnCommand(int32_t command, int32_t extra) override
    {
        // The differences are unsigned, so a command below the first number wraps to a huge value;
        // the comparisons below rule that out, and the sizes rule out numbers past the end.
        // Command 341 is button 1, while 5012 gives 4672, beyond the programs and the tasks, and
        // so gets as far as kTabChosen.
        const size_t button = size_t(command - kFirstButton), link = size_t(command - kFirstFeatured);
        if (command >= kFirstButton && button < m_programs.size())
            RunSuiteProgram(*m_programs[button], "");
        else if (command >= kFirstFeatured && link < m_featured.size())
            RunSuiteProgram(*m_featured[link].program, m_featured[link].text);
        else if (command == kTabChosen)
            ShowCategory();
        else if (!OpenWebPage(command))
            LDialog::OnCommand(command, extra);
    }

    // False for a command that isn't one of these, so that OnCommand can hand it to LDialog.
    bool OpenWebPage(int32_t command)
    {
        const std::string& site = LServiceHosts().webSite;
        std::string address;
        switch (command) {
        case kSearch:
            Search();
            return true;
        case kMoreSoftware:
            OpenSitePage("software/index");
            return true;
        case kNewsletter:
            OpenNewsletterPage(site);
            return true;
        case kDiscounts:
            address = LFormat("https://%s/software/discounts.html", site);
            // Has to come first: it begins the query with "?", and what AppendRefDataQuery adds
            // begins with "&".
            AppendProductQuery(address);
            AppendRefDataQuery(address);
            LOpenURL(address);
            return true;
        default:
            return false;
        }
    }

    void Search()
    {
        const std::string words = TrimSpaces(GetItemText(kSearchText));
        if (words.empty())
            ShowBubbleTip(kSearch, "Please enter keywords to search for");
        else
            LOpenURL(LFormat(
                "https://%s/cgi-bin/search.exe?q=%U&site=%U", LServiceHosts().webSite, words, LServiceHosts().webSite));
    }

    // The use is counted first, while the program's state is still that of the click. Dropping the
    // timer ends the wait for a program chosen earlier, which would otherwise start by itself
    // later on.
    void RunSuiteProgram(const RelatedProgram& program, const std::string& task)
    {
        CountSuiteUsage(program, Category(), task);
        m_next_look.reset();
        if (IsRelatedProgramInstalled(program))
            RunRelatedProgram(ContentView(), program);
        else if (InstallRelatedProgram(ContentView(), program) && IsAlive())
            WaitForInstallation(program);
    }

    // Who has it installed from here wants to use it. A software centre doesn't tell when it is done, and may take
    // long.
    void WaitForInstallation(const RelatedProgram& program)
    {
        // A look that finds nothing sets the next one, with no limit on their number; another
        // choice or the closing of the dialog ends them. The program is held by reference, which
        // is sound as long as it is an element of the list and not a copy.
        m_next_look = platform::timer(1000, [this, &program] {
            if (!IsRelatedProgramInstalled(program))
                return WaitForInstallation(program);
            // Comes before the start, so that the button already offers to run the program.
            ShowPrograms();
            RunRelatedProgram(ContentView(), program);
        });
    }

    bool OnOK() override // Return
    {
        if (IsItemFocused(kSearchText))
            PostCommand(kSearch);
        return false;
    }

    void OnDestroy() override
    {
        // The timer's function uses this dialog, so it mustn't outlast it.
        m_next_look.reset();
        LSettings::SetString("Settings", "SelectedTab", Category());
        // Adds the seconds the dialog was open to the total: opened at 1000 and closed at 1090, it
        // adds 90.
        LSettings::SetInt(kSection, "os", LSettings::GetInt(kSection, "os") + time(nullptr) - m_opened_at);
    }

    static constexpr const char* kRun = "Run It Now";
    static constexpr const char* kInstall = "Install...";

    std::string m_first_tab;
    const time_t m_opened_at;
    // Found once, at construction, because the controls are made for it and OnInitDialog,
    // PlaceItems and ShowPrograms have to agree on the number of rows.
    const size_t m_most_programs = MostProgramsInACategory();
    std::vector<const RelatedProgram*> m_programs; // that are shown
    std::vector<Task> m_featured;
    platform::Token m_next_look;
};

} // namespace

void RunSuiteLauncher(platform::View* parent, const std::string& tab)
{
    // Counts the openings; OnDestroy adds the time to the same section.
    LSettings::SetInt(kSection, "oi", LSettings::GetInt(kSection, "oi") + 1);
    SuiteLauncherDialog(tab).DoModalSizedInDialogUnits(parent, 85, 30);
}
