#include "platform/ui/file_panel.h"

#include "platform/base/folders.h"
#include "platform/ui/application.h"
#include "platform/ui/window_qt.h"

#include <QAbstractItemView>
#include <QDialogButtonBox>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QPointer>
#include <QPushButton>
#include <QSettings>
#include <algorithm>

namespace platform {

namespace {

QString toQt(const std::string& text)
{
    return QString::fromStdString(text);
}

// Qt's own panel enters a folder where it should choose it. In this one a double click enters, the button chooses.
class FilesOrFoldersDialog : public QFileDialog {
public:
    explicit FilesOrFoldersDialog(QWidget* parent) : QFileDialog(parent)
    {
        setOption(DontUseNativeDialog);
        for (auto* view : findChildren<QAbstractItemView*>())
            if (view->objectName() == "listView" || view->objectName() == "treeView")
                connect(view->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this] { look(); });
    }

    QStringList chosen() const { return m_selected.isEmpty() ? selectedFiles() : m_selected; }

    void accept() override { m_selected.isEmpty() ? QFileDialog::accept() : done(Accepted); }

private:
    void look()
    {
        const auto* const view = findChild<QAbstractItemView*>("listView"); // both have the same selection
        m_selected.clear();
        bool has_folder = false;
        for (const QModelIndex& row : view->selectionModel()->selectedRows()) {
            const QString path = row.data(QFileSystemModel::FilePathRole).toString();
            has_folder |= QFileInfo(path).isDir();
            m_selected.append(path);
        }
        if (!has_folder)
            m_selected.clear(); // Qt knows what to do with files
        else
            findChild<QDialogButtonBox*>()->button(QDialogButtonBox::Open)->setEnabled(true);
    }

    QStringList m_selected; // when there is a folder among them
};

QStringList nameFilters(const std::vector<FileType>& types)
{
    QStringList filters;
    for (const FileType& type : types) {
        QStringList patterns;
        for (const std::string& pattern : type.patterns)
            patterns.append(toQt(pattern));
        filters.append(toQt(type.name) + " (" + patterns.join(' ') + ")");
    }
    return filters;
}

void prepare(QFileDialog& dialog, const FilePanel& panel)
{
    constexpr QFileDialog::FileMode kModes[] = {QFileDialog::ExistingFile, QFileDialog::ExistingFiles,
        QFileDialog::ExistingFiles, QFileDialog::Directory, QFileDialog::AnyFile};
    dialog.setWindowTitle(toQt(panel.title));
    dialog.setFileMode(kModes[int(panel.kind)]);
    dialog.setAcceptMode(panel.kind == FilePanel::Kind::Save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setOption(QFileDialog::ShowDirsOnly, panel.kind == FilePanel::Kind::OpenFolder);
    if (!panel.folder.empty())
        dialog.setDirectory(toQt(panel.folder));
    const QStringList filters = nameFilters(panel.types);
    if (!filters.isEmpty()) {
        dialog.setNameFilters(filters);
        dialog.selectNameFilter(filters.value(panel.type, filters.first()));
    }
    if (!panel.name.empty())
        dialog.selectFile(toQt(panel.name));
    if (!panel.prompt.empty())
        dialog.setLabelText(QFileDialog::Accept, toQt(panel.prompt));
}

} // namespace

std::vector<std::string> FilePanel::run(Window* parent)
{
    Application::shared();
    // Qt remembers its panel's size and last folders among the user's settings, wherever those are.
    QSettings::setPath(QSettings::NativeFormat, QSettings::UserScope, toQt(configFolder()));
    QWidget* const above = parent ? &widgetOf(*parent) : nullptr;
    const QPointer<QFileDialog> dialog = // goes with its window
        kind == Kind::OpenFilesOrFolders ? new FilesOrFoldersDialog(above) : new QFileDialog(above);
    prepare(*dialog, *this);
    const bool is_confirmed = dialog->exec() == QDialog::Accepted;
    if (!dialog)
        return {};
    if (!types.empty())
        type = std::max(0, int(dialog->nameFilters().indexOf(dialog->selectedNameFilter())));
    const auto* const mixed = dynamic_cast<const FilesOrFoldersDialog*>(dialog.data());
    std::vector<std::string> paths;
    if (is_confirmed)
        for (const QString& path : mixed ? mixed->chosen() : dialog->selectedFiles())
            paths.push_back(path.toStdString());
    delete dialog;
    return paths;
}

} // namespace platform
