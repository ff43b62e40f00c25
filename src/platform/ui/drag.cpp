#include "platform/ui/drag.h"

#include "platform/base/files.h"
#include "platform/graphics/picture_qt.h"
#include "platform/ui/application_qt.h"
#include "platform/ui/drag_qt.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window_qt.h"
#include "platform/ui/x11.h"

#include <QCoreApplication>
#include <QCursor>
#include <QDrag>
#include <QDropEvent>
#include <QMimeData>
#include <QMouseEvent>
#include <QUrl>
#include <QWindow>
#include <chrono>
#include <filesystem>

namespace platform {

namespace {

std::weak_ptr<View> drag_source;
std::weak_ptr<View> drag_target; // has accepted what is over it
Drag offered;                    // by another program; asked again at each step, a mail program writes the files anew

// An address spells out the bytes of a name, which need not be text.
QUrl toAddress(const std::string& path)
{
    return QUrl::fromEncoded("file://" + QByteArray::fromStdString(path).toPercentEncoding("/"));
}

// Empty when the address leads to another computer, or to no file.
std::string localPath(const QUrl& address)
{
    const QString host = address.host();
    if (!address.isLocalFile() || !(host.isEmpty() || host == "localhost" || host == QSysInfo::machineHostName()))
        return {};
    std::string path = QByteArray::fromPercentEncoding(address.path(QUrl::FullyEncoded).toUtf8()).toStdString();
    while (path.size() > 1 && path.ends_with('/'))
        path.pop_back();
    return path.find('\0') == std::string::npos ? path : ""; // the system would read a shorter one
}

class OfferedData : public QMimeData {
public:
    explicit OfferedData(const DragOffer& offer) : m_type(QString::fromStdString(offer.type)), m_data(offer.data)
    {
        QList<QUrl> addresses;
        for (const std::string& path : offer.files)
            addresses.append(toAddress(path));
        if (!addresses.isEmpty())
            setUrls(addresses);
    }

    QStringList formats() const override { return m_data ? QMimeData::formats() << m_type : QMimeData::formats(); }
    bool hasFormat(const QString& type) const override { return formats().contains(type); }

protected:
    QVariant retrieveData(const QString& type, QMetaType preferred) const override
    {
        if (m_data && type == m_type)
            return QByteArray::fromStdString(m_data());
        return QMimeData::retrieveData(type, preferred);
    }

private:
    QString m_type;
    std::function<std::string()> m_data;
};

constexpr char kContent[] = "application/octet-stream";

// Browsers such as Chromium hand over a picture's content, and leave the writing to whoever takes it.
bool writeContent(const QMimeData& mime, const QString& type, const std::string& path)
{
    const QByteArray content = mime.data(type);
    return !content.isEmpty() && replaceAtomically(path, content.toStdString());
}

// The protocol for direct saving: the address goes into a property of the other program's window.
std::shared_ptr<const std::atomic<Saving>> savePromisedFiles(const QMimeData& mime, const std::string& folder)
{
    const std::string promised = promisedFileName();
    const std::string name = promised.substr(promised.rfind('/') + 1); // npos + 1 is 0
    if (name.empty() || name == "." || name == "..")
        return nullptr;
    const std::shared_ptr<std::atomic<Saving>> saving = followPromisedFile();
    setPromisedFileAddress(toAddress(folder + "/" + name).toEncoded().toStdString());
    const auto start = std::chrono::steady_clock::now();
    const QByteArray answer = mime.data(kPromisedFile);
    // Some answer only once all is written. With a large archive that takes longer than the 5 seconds that Qt waits.
    constexpr std::chrono::seconds kNoAnswer(4);
    if (answer.isEmpty() && std::chrono::steady_clock::now() - start >= kNoAnswer)
        return saving;
    std::error_code error;
    const bool is_saved = answer.isEmpty()         ? !std::filesystem::is_empty(folder, error) && !error
                          : answer.startsWith('F') ? writeContent(mime, kContent, folder + "/" + name)
                                                   : answer.startsWith('S');
    if (!is_saved)
        return nullptr;
    *saving = Saving::done;
    return saving;
}

// Under Wayland the type of the content tells the name, in the bytes that Qt takes for Latin-1.
std::shared_ptr<const std::atomic<Saving>> saveNamedContent(
    const QMimeData& mime, const QString& type, const std::string& folder)
{
    const std::string name = type.section('"', 1, -2).section('/', -1).toLatin1().toStdString();
    if (name.empty() || name == "." || name == ".." || !writeContent(mime, type, folder + "/" + name))
        return nullptr;
    return std::make_shared<std::atomic<Saving>>(Saving::done);
}

Drag contentOf(const QMimeData* mime)
{
    Drag drag;
    for (const QUrl& address : mime->urls())
        if (std::string path = localPath(address); !path.empty())
            drag.files.push_back(std::move(path));
        else
            drag.addresses.push_back(address.toString().toStdString());
    for (const QString& type : mime->formats())
        drag.types.push_back(type.toStdString());
    if (drag.files.empty() && x11Connection() && mime->hasFormat(kPromisedFile)) {
        drag.savePromisedFiles = [mime](const std::string& folder) { return savePromisedFiles(*mime, folder); };
        drag.promisingProcess = promisingProcess();
    }
    const QStringList named = mime->formats().filter(QString(kContent) + ";name=\"");
    if (drag.files.empty() && !named.isEmpty())
        drag.savePromisedFiles = [mime, type = named.first()](
                                     const std::string& folder) { return saveNamedContent(*mime, type, folder); };
    drag.data = [mime](const std::string& type) { return mime->data(QString::fromStdString(type)).toStdString(); };
    return drag;
}

Drag dragOf(const Window& window, const QDropEvent& event)
{
    if (event.type() != QEvent::DragMove)
        offered = contentOf(event.mimeData());
    Drag drag = event.type() == QEvent::Drop ? std::exchange(offered, {}) : offered;
    const double scale = window.scale();
    const Point offset = window.contentOffset();
    drag.location = {event.position().x() / scale - offset.x, event.position().y() / scale - offset.y};
    drag.source = dragSource();
    return drag;
}

void leave()
{
    if (const auto target = std::exchange(drag_target, {}).lock())
        target->dragExited();
}

// The deepest view below the pointer that takes the drag.
std::shared_ptr<View> findTarget(const Window& window, const Drag& drag)
{
    View* const content = window.contentView();
    View* view = content && Application::shared().takesInput(window) ? content->hitTest(drag.location) : nullptr;
    for (; view; view = view->superview()) {
        const auto held = view->shared<View>();
        if (held == drag_target.lock()) {
            view->dragMoved(drag);
            return held;
        }
        if (view->dragEntered(drag))
            return held;
    }
    return nullptr;
}

} // namespace

bool handleDrag(Window& window, QEvent& event)
{
    if (event.type() == QEvent::DragLeave) {
        offered = {};
        leave();
        return false;
    }
    auto& over = static_cast<QDropEvent&>(event);
    const Drag drag = dragOf(window, over);
    const std::shared_ptr<View> target = findTarget(window, drag);
    if (target != drag_target.lock())
        leave();
    drag_target = target;
    if (!target && Application::shared().takesInput(window))
        return false;
    QDragLeaveEvent left; // for the text field that it was over
    static_cast<QObject&>(*widgetOf(window).windowHandle()).event(&left);
    over.setDropAction(target ? Qt::CopyAction : Qt::IgnoreAction);
    over.setAccepted(bool(target));
    if (event.type() == QEvent::Drop && target) {
        drag_target.reset();
        Desktop::shared().hasUserLeft = false; // the user is here, though the other program has the keyboard
        over.setAccepted(target->dropped(drag));
    }
    return true;
}

std::shared_ptr<View> dragSource()
{
    return drag_source.lock();
}

bool drag(View& source, const DragOffer& offer)
{
    Window* const window = source.window();
    if (!window)
        return false;
    const auto held = window->shared<Window>();
    QWindow& native = *widgetOf(*window).windowHandle();
    auto* const drag = new QDrag(&native); // Qt deletes it
    drag->setMimeData(new OfferedData(offer));
    if (!offer.picture.isEmpty()) {
        const Size size = offer.picture.size();
        const QSize pixels(int(size.width * window->scale()), int(size.height * window->scale()));
        drag->setPixmap(QPixmap::fromImage(toImage(offer.picture, pixels)));
    }
    drag_source = source.shared<View>();
    const bool was_taken = drag->exec(Qt::CopyAction) != Qt::IgnoreAction;
    drag_source.reset();

    // Qt has kept the release for itself.
    const QPointF position = native.mapFromGlobal(QPointF(QCursor::pos()));
    QMouseEvent release(
        QEvent::MouseButtonRelease, position, QPointF(QCursor::pos()), Qt::LeftButton, Qt::NoButton, Qt::NoModifier);
    QCoreApplication::sendEvent(&native, &release);
    return was_taken;
}

} // namespace platform
