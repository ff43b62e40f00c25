#include "platform/ui/file_panel.h"

#include "platform/base/folders.h"
#include "platform/base/volumes.h"
#include "platform/ui/application_qt.h"
#include "platform/ui/window_qt.h"

#include <QAbstractItemView>
#include <QAccessible>
#include <QAction>
#include <QApplication>
#include <QCompleter>
#include <QDialogButtonBox>
#include <QDir>
#include <QFileDialog>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLineEdit>
#include <QListView>
#include <QMessageBox>
#include <QMimeDatabase>
#include <QPointer>
#include <QPushButton>
#include <QScreen>
#include <QSettings>
#include <QShortcut>
#include <QTimer>
#include <QTreeView>
#include <algorithm>
#include <chrono>
#include <filesystem>
#include <future>
#include <memory>
#include <thread>

namespace platform {

namespace {

QString toQt(const std::string& text)
{
    return QString::fromStdString(text);
}

// That of GTK, which the other desktops have, takes the only file or folder in a folder that is typed, and makes a new
// folder of a name with a slip.
bool hasReliablePanel()
{
    return qEnvironmentVariable("XDG_CURRENT_DESKTOP").contains("KDE");
}

// Qt's own panel enters a folder where it should choose it. In this one a double click enters, the button chooses. Qt
// also takes chosen files by what their names look like in its field, and cuts them at each quote.
class SeveralFilesDialog : public QFileDialog {
public:
    SeveralFilesDialog(QWidget* parent, const QString& folder, bool takesFolders)
        : QFileDialog(parent, {}, folder), m_takesFolders(takesFolders)
    {
        if (takesFolders || !hasReliablePanel())
            setOption(DontUseNativeDialog);
        if (!findChild<QTreeView*>("treeView"))
            return; // it is the desktop's
        for (auto* view : findChildren<QAbstractItemView*>())
            if (view->objectName() == "listView" || view->objectName() == "treeView") {
                connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] { look(); });
                view->installEventFilter(this);
            }
        connect(this, &QFileDialog::directoryEntered, this, [this] { forgetChoice(); });
    }

    QStringList chosen() const { return m_selected.isEmpty() ? selectedFiles() : m_selected; }

    // Return would enter the first folder of several that are selected.
    bool eventFilter(QObject* object, QEvent* event) override
    {
        const auto* const key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        const bool chooses = key && (key->key() == Qt::Key_Return || key->key() == Qt::Key_Enter);
        const bool isOfEditor = !static_cast<QWidget*>(object)->hasFocus(); // in which a name is changed
        if (!chooses || (!isOfEditor && m_selected.size() < 2))
            return QFileDialog::eventFilter(object, event);
        if (isOfEditor) // which has had it: the panel stays open, and knows the chosen file by its old name
            QTimer::singleShot(0, this, [this] { forgetChoice(); });
        else
            done(Accepted);
        return true;
    }

    void accept() override
    {
        if (goOn())
            return;
        if (!m_selected.isEmpty())
            look(); // a folder may have got another name here
        m_selected.isEmpty() ? QFileDialog::accept() : done(Accepted);
    }

private:
    // Whoever types "..", "~" or "Videos/" wants to see what is there. As a choice it would be all of it.
    bool goOn()
    {
        const auto* const field = findChild<QLineEdit*>("fileNameEdit");
        if (!field)
            return false; // it is the desktop's
        QString typed = field->text();
        const QString last = typed.section('/', -1);
        const bool leads_on = last.isEmpty() || last == "." || last == ".." || typed == "~";
        if (typed == "~" || typed.startsWith("~/"))
            typed.replace(0, 1, QDir::homePath());
        if (!field->hasFocus() || typed.isEmpty() || !leads_on || !QFileInfo(directory(), typed).isDir())
            return false;
        setDirectory(directory().absoluteFilePath(typed));
        forgetChoice();
        return true;
    }

    // In the next folder, files of the same names would be chosen, and the folder itself beside them.
    void forgetChoice()
    {
        auto* const field = findChild<QLineEdit*>("fileNameEdit");
        field->clear();
        if (field->completer())
            field->completer()->popup()->hide();
        findChild<QAbstractItemView*>("listView")->selectionModel()->clear();
        openButton().setEnabled(false); // it would choose all that is there
    }

    void look()
    {
        const auto* const view = findChild<QAbstractItemView*>("listView"); // both have the same selection
        m_selected.clear();
        bool has_folder = false, has_quote = false;
        const QModelIndexList rows = view->selectionModel()->selectedRows();
        const bool hasVisible = std::any_of(
            rows.begin(), rows.end(), [view](const QModelIndex& row) { return row.parent() == view->rootIndex(); });
        for (const QModelIndex& row : rows) {
            // What is behind a quote counts as the folder itself, and a path that was typed before stays selected:
            // nobody sees them.
            if (row == view->rootIndex() || (hasVisible && row.parent() != view->rootIndex()))
                continue;
            const QString path = row.data(QFileSystemModel::FilePathRole).toString();
            has_folder |= row.model()->hasChildren(row); // as it is known already
            has_quote |= path.contains('"');
            m_selected.append(path);
        }
        if (has_folder ? m_takesFolders : has_quote)
            openButton().setEnabled(true);
        else
            m_selected.clear(); // Qt knows what to do with them
    }

    QPushButton& openButton() const { return *findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open); }

    const bool m_takesFolders;
    QStringList m_selected; // when Qt would take others
};

// Names end in capital letters, too, which GTK's panel tells from small ones.
QString withCapitals(const std::string& pattern)
{
    QString result;
    for (const QChar c : toQt(pattern))
        result += c.isLower() ? QStringLiteral("[%1%2]").arg(c, c.toUpper()) : QString(c);
    return result;
}

QStringList nameFilters(const FilePanel& panel)
{
    // Some desktops take the extension of a new file from its pattern.
    const bool is_for_saving = panel.kind == FilePanel::Kind::Save;
    QStringList filters;
    for (const FileType& type : panel.types) {
        QStringList patterns;
        for (const std::string& pattern : type.patterns)
            patterns.append(is_for_saving ? toQt(pattern) : withCapitals(pattern));
        filters.append(toQt(type.name) + " (" + patterns.join(' ') + ")");
    }
    return filters;
}

// The keyboard stands on a first file before any is chosen. Qt goes on to the second one then, and a screen reader
// never names the first.
class FirstKeyTakesFirstFile : public QObject {
public:
    explicit FirstKeyTakesFirstFile(QAbstractItemView& files) : QObject(&files) { files.installEventFilter(this); }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        const auto* const key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event) : nullptr;
        if (!key || key->modifiers() || (key->key() != Qt::Key_Down && key->key() != Qt::Key_Up))
            return false;
        auto& files = static_cast<QAbstractItemView&>(*object);
        const QModelIndex first = files.currentIndex();
        if (!first.isValid() || files.selectionModel()->hasSelection())
            return false;
        files.selectionModel()->clearCurrentIndex(); // else nobody hears of it
        files.setCurrentIndex(first);
        return true;
    }
};

// Sticks, discs, and what GNOME and others show of phones and shares.
std::vector<std::string> connectedFolders()
{
    std::vector<std::string> folders;
    for (const Volume& volume : volumes())
        if (volume.isOptical() || volume.path.starts_with("/media/") || volume.path.starts_with("/run/media/"))
            folders.push_back(volume.path);
    const QDir shares(qEnvironmentVariable("XDG_RUNTIME_DIR") + "/gvfs");
    for (const QFileInfo& share : shares.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        folders.push_back(share.filePath().toStdString());
    return folders;
}

// Where the desktop has no panel of its own, Qt's stands in, which begins small and bare. Places that the user has
// added stay.
void furnish(QFileDialog& dialog)
{
    auto* const rows = dialog.findChild<QTreeView*>("treeView");
    if (!rows)
        return; // it is the desktop's
    dialog.findChild<QLineEdit*>("fileNameEdit")->setMaxLength(1 << 24); // the names of thousands of photos
    const int letter = dialog.fontMetrics().averageCharWidth();
    dialog.resize(QSize(120 * letter, 70 * letter).boundedTo(dialog.screen()->availableSize() * 0.9));
    rows->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    rows->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    // Who drags the mouse over files to choose them would move them into the folder where it is released, and so would
    // who drops those of a file manager here.
    for (const char* view : {"listView", "treeView"})
        dialog.findChild<QAbstractItemView*>(view)->setDragDropMode(QAbstractItemView::NoDragDrop);
    new FirstKeyTakesFirstFile(*rows); // goes with them
    new FirstKeyTakesFirstFile(*dialog.findChild<QAbstractItemView*>("listView"));
    // "Delete" there deletes for good, also whole folders.
    dialog.findChild<QAction*>("qt_delete_action")->setVisible(false);
    for (QShortcut* shortcut : dialog.findChildren<QShortcut*>())
        shortcut->setEnabled(shortcut->key() != QKeySequence(Qt::Key_Delete));

    QList<QUrl> places = dialog.sidebarUrls();
    if (places.size() <= 2) { // the computer and the home folder
        using enum UserFolder;
        std::vector<std::string> folders;
        for (const UserFolder kind : {desktop, documents, downloads, music, pictures, videos})
            folders.push_back(userFolder(kind));
        for (const std::string& folder : foldersAtHand(folders))
            places.append(QUrl::fromLocalFile(toQt(folder)));
    }
    for (const std::string& folder : foldersAtHand(connectedFolders()))
        if (const QUrl place = QUrl::fromLocalFile(toQt(folder)); !places.contains(place))
            places.append(place);
    dialog.setSidebarUrls(places);
    auto* const sidebar = dialog.findChild<QListView*>("sidebar");
    sidebar->setMinimumWidth(sidebar->sizeHintForColumn(0) + 4 * letter);
}

// Qt's panel asks whether to replace a file, and takes its name for HTML when it looks like that: the window would read
// what a stranger's file names as a picture, also what has no end.
class QuestionsInPlainText : public QObject {
public:
    explicit QuestionsInPlainText(QFileDialog& dialog) : QObject(&dialog) { qApp->installEventFilter(this); }

    bool eventFilter(QObject* object, QEvent* event) override
    {
        auto* const question = event->type() == QEvent::Polish ? qobject_cast<QMessageBox*>(object) : nullptr;
        if (question && question->parent() == parent())
            question->setTextFormat(Qt::PlainText);
        return false;
    }
};

// While a path is typed, Qt chooses each file and folder on the way to it, and may forget to drop them again. On a busy
// computer its list of suggestions can also take the keyboard from the field, late and for a while.
void takeOnlyWhatIsTyped(QFileDialog& dialog)
{
    const auto* const field = dialog.findChild<QLineEdit*>("fileNameEdit");
    if (!field)
        return; // it is the desktop's
    auto* const chosen = dialog.findChild<QAbstractItemView*>("listView")->selectionModel();
    QObject::connect(field, &QLineEdit::textEdited, &dialog, [&dialog, field, chosen] {
        if (!field->hasFocus())
            QApplication::setActiveWindow(&dialog);
        chosen->clearSelection(); // Qt chooses what the new text names after this
    });
}

// Of files in a list without columns, and of its suggestions, Qt tells a screen reader the names of others.
void leaveOutWhatIsMisread(QFileDialog& dialog)
{
    auto* const field = dialog.findChild<QLineEdit*>("fileNameEdit");
    if (!field || !QAccessible::isActive())
        return;
    field->setCompleter(nullptr);
    dialog.setViewMode(QFileDialog::Detail);
}

// Qt's own reads each file whose name doesn't tell its kind, while the window waits: a share or a cloud may take long.
class IconsByName : public QFileIconProvider {
public:
    QIcon icon(const QFileInfo& file) const override
    {
        if (file.isDir())
            return QFileIconProvider::icon(file);
        const QMimeType kind = kindOf(file);
        const QIcon usual = QFileIconProvider::icon(File);
        return QIcon::fromTheme(kind.iconName(), QIcon::fromTheme(kind.genericIconName(), usual));
    }

    QString type(const QFileInfo& file) const override
    {
        return file.isDir() ? QFileIconProvider::type(file) : kindOf(file).comment();
    }

private:
    static QMimeType kindOf(const QFileInfo& file)
    {
        return QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    }
};

// Qt's panel has a thread that looks at all files, and would wait for it at its end: as long as a network share doesn't
// answer. So what has the thread outlives the panel, until that has come to a last folder after all others.
void goWithoutItsThread(QFileDialog& dialog)
{
    auto* const files = dialog.findChild<QFileSystemModel*>();
    if (!files)
        return; // it is the desktop's
    static IconsByName icons; // the panel's own go with it
    files->setIconProvider(&icons);
    files->setParent(nullptr);
    const auto end = [files] {
        const QString last = "/proc/self/task"; // always there, and nobody has his files in it
        QObject::connect(files, &QFileSystemModel::directoryLoaded, files, [files, last](const QString& folder) {
            if (folder == last)
                files->deleteLater();
        });
        files->setRootPath(last);
    };
    QObject::connect(&dialog, &QObject::destroyed, files, end, Qt::QueuedConnection);
}

// Before its panel opens, Qt looks into the folder that any program has shown last, and into the places beside the
// files. It would wait for those on a share that no longer answers, so they are out of its settings meanwhile.
class PlacesAtHand {
public:
    PlacesAtHand()
    {
        m_settings.remove("FileDialog/lastVisited");
        const QStringList places = m_settings.value(kKey).toStringList();
        std::vector<std::string> folders;
        for (const QString& place : places)
            folders.push_back(QUrl(place).toLocalFile().toStdString());
        const std::vector<std::string> found = foldersAtHand(folders);
        QStringList at_hand;
        for (int i = 0; i < places.size(); ++i) {
            const bool is_computer = folders[i].empty();
            (is_computer || std::ranges::count(found, folders[i]) ? at_hand : m_away).append(places[i]);
        }
        if (!m_away.isEmpty())
            m_settings.setValue(kKey, at_hand);
    }

    ~PlacesAtHand()
    {
        if (!m_away.isEmpty())
            m_settings.setValue(kKey, m_settings.value(kKey).toStringList() + m_away);
    }

private:
    static constexpr const char* kKey = "FileDialog/shortcuts";
    QSettings m_settings{QSettings::UserScope, "QtProject"};
    QStringList m_away;
};

void prepare(QFileDialog& dialog, const FilePanel& panel)
{
    constexpr QFileDialog::FileMode kModes[] = {QFileDialog::ExistingFile, QFileDialog::ExistingFiles,
        QFileDialog::ExistingFiles, QFileDialog::Directory, QFileDialog::AnyFile};
    if (!hasReliablePanel())
        dialog.setOption(QFileDialog::DontUseNativeDialog);
    dialog.setWindowTitle(toQt(panel.title));
    dialog.setFileMode(kModes[int(panel.kind)]);
    dialog.setAcceptMode(panel.kind == FilePanel::Kind::Save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setOption(QFileDialog::ShowDirsOnly, panel.kind == FilePanel::Kind::OpenFolder);
    dialog.setOption(QFileDialog::HideNameFilterDetails);
    const QStringList filters = nameFilters(panel);
    if (!filters.isEmpty()) {
        dialog.setNameFilters(filters);
        dialog.selectNameFilter(filters.value(panel.type, filters.first()));
    }
    if (!panel.name.empty())
        dialog.selectFile(toQt(panel.name));
    if (!panel.prompt.empty())
        dialog.setLabelText(QFileDialog::Accept, toQt(panel.prompt));
    furnish(dialog);
    new QuestionsInPlainText(dialog); // goes with it
    goWithoutItsThread(dialog);
    takeOnlyWhatIsTyped(dialog);
    leaveOutWhatIsMisread(dialog);
}

// What the user types takes the place of the name and leaves the extension, which needs not be typed, but may be.
void keepExtension(const QFileDialog& dialog, const std::string& name)
{
    auto* const field = dialog.findChild<QLineEdit*>("fileNameEdit");
    const QString extension = "." + QFileInfo(toQt(name)).suffix();
    if (!field || field->text() != toQt(name) || extension.size() == 1)
        return;
    field->setSelection(0, field->text().size() - extension.size());
    QObject::connect(field, &QLineEdit::textEdited, field, [field, extension](const QString& text) {
        const bool is_of_folder = text.endsWith("/" + extension); // in which the person wants to look first
        if ((text.endsWith(extension + extension) || is_of_folder) &&
            field->cursorPosition() == text.size() - extension.size())
            field->setText(text.chopped(extension.size()));
    });
}

// "Letters" and "Letters 24.12" have none.
bool hasExtension(const std::string& path)
{
    constexpr int kLongest = 5;
    const QString suffix = QFileInfo(toQt(path)).suffix();
    const auto is_sign = [](QChar c) { return !c.isLetterOrNumber(); };
    return suffix.size() <= kLongest && std::none_of(suffix.begin(), suffix.end(), is_sign) &&
           std::any_of(suffix.begin(), suffix.end(), [](QChar c) { return c.isLetter(); });
}

// Whoever replaces the whole name needs not type the extension. GTK's panel leaves it to the user, but doesn't see that
// it is typed.
std::string withOneExtension(const std::string& path, const std::string& proposed, const std::vector<FileType>& types)
{
    size_t count = 0;
    bool is_of_type = false; // an image may have several extensions, and "St.Anton" none
    for (const FileType& type : types)
        for (const std::string& pattern : type.patterns) {
            count++;
            is_of_type |= QDir::match(withCapitals(pattern), QFileInfo(toQt(path)).fileName());
        }
    const std::string extension = "." + QFileInfo(toQt(proposed)).suffix().toStdString();
    const std::string shorter = path.substr(0, path.size() - std::min(path.size(), extension.size()));
    const bool is_missing = extension.size() > 1 && !(count > 1 ? is_of_type : hasExtension(path));
    const bool is_doubled = extension.size() > 1 && path.ends_with(extension + extension);
    return is_missing ? path + extension : is_doubled ? shorter : path;
}

// Qt names it with or without its patterns.
int chosenType(const QFileDialog& dialog)
{
    const QString chosen = dialog.selectedNameFilter();
    const QStringList filters = dialog.nameFilters();
    const auto found = std::find_if(filters.begin(), filters.end(),
        [&chosen](const QString& filter) { return filter == chosen || filter.startsWith(chosen + " ("); });
    return found == filters.end() ? 0 : int(found - filters.begin());
}

} // namespace

std::vector<std::string> foldersAtHand(const std::vector<std::string>& folders)
{
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(1);
    std::vector<std::future<bool>> answers;
    for (const std::string& folder : folders) {
        const auto answer = std::make_shared<std::promise<bool>>();
        answers.push_back(answer->get_future());
        std::thread([answer, folder] {
            std::error_code none;
            answer->set_value(std::filesystem::is_directory(folder, none));
        }).detach();
    }
    std::vector<std::string> found;
    for (size_t i = 0; i < folders.size(); ++i)
        if (answers[i].wait_until(end) == std::future_status::ready && answers[i].get())
            found.push_back(folders[i]);
    return found;
}

std::vector<std::string> FilePanel::run(Window* parent)
{
    Application::shared();
    // Qt remembers its panel's size and last folders among the user's settings, wherever those are.
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, toQt(configFolder()));
    const PlacesAtHand places;
    QWidget* const above = parent ? &widgetOf(*parent) : nullptr;
    // Given later, it would be listed after another folder.
    const QString start = toQt(folder);
    const bool takesFolders = kind == Kind::OpenFilesOrFolders;
    const QPointer<QFileDialog> dialog = // goes with its window
        takesFolders || kind == Kind::OpenFiles ? new SeveralFilesDialog(above, start, takesFolders)
                                                : new QFileDialog(above, {}, start);
    prepare(*dialog, *this);
    // Once it is open: Qt selects the whole name then.
    QTimer::singleShot(0, dialog, [this, &dialog] { keepExtension(*dialog, name); });
    const bool is_confirmed = dialog->exec() == QDialog::Accepted;
    Desktop::shared().hasUserLeft = false; // GNOME's panel counted as another program
    if (!dialog)
        return {};
    if (!types.empty())
        type = chosenType(*dialog);
    const auto* const several = dynamic_cast<const SeveralFilesDialog*>(dialog.data());
    std::vector<std::string> paths;
    if (is_confirmed)
        for (const QString& path : several ? several->chosen() : dialog->selectedFiles())
            paths.push_back(path.toStdString());
    if (kind == Kind::Save && !paths.empty()) {
        const std::string typed = std::exchange(paths[0], withOneExtension(paths[0], name, types));
        mayReplace = paths[0] == typed || !QFileInfo::exists(toQt(paths[0]));
    }
    dialog->setDirectory(QString()); // or the next one looks into this one's folder first
    const bool is_desktops = !dialog->findChild<QTreeView*>("treeView");
    delete dialog;
    // LXDE gives the keyboard to nobody when Qt's panel goes together with its question whether to replace a file.
    if (is_confirmed && parent && !is_desktops)
        parent->makeKey();
    return paths;
}

} // namespace platform
