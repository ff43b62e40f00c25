#include "platform/ui/screen_reader_keys_qt.h"

#include <QAccessible>
#include <QApplication>
#include <QDBusArgument>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusPendingCallWatcher>
#include <QDBusPendingReply>
#include <QDateTime>
#include <QKeyEvent>
#include <QPointer>
#include <QWidget>
#include <QWindow>
#include <deque>
#include <memory>
#include <optional>

namespace platform {

namespace {

// Qt asks, too, but takes the key for the program's after a tenth of a second. While a reader is still looking at a new
// dialog, or at what "where am I" asked for, it needs longer.
constexpr int kPatience = 2000; // milliseconds

struct WaitingEvent {
    QPointer<QObject> receiver;
    std::shared_ptr<QEvent> event;
    std::optional<bool> is_kept; // once there is an answer
};

std::deque<std::shared_ptr<WaitingEvent>>& waitingEvents()
{
    static std::deque<std::shared_ptr<WaitingEvent>>& events = *new std::deque<std::shared_ptr<WaitingEvent>>;
    return events;
}

const QEvent* has_waited = nullptr; // the one that is being sent on

// Windows get those of the mouse first. A pointer that only moves changes nothing that keys are for.
bool isOfMouse(const QObject& receiver, const QEvent& event)
{
    switch (event.type()) {
    case QEvent::MouseMove:
        return receiver.isWindowType() && static_cast<const QMouseEvent&>(event).buttons();
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::Wheel:
        return receiver.isWindowType();
    default:
        return false;
    }
}

// No reader keeps these. And the menus want to see them before the letter that opens one, which Qt tells them at once.
bool onlyModifies(int key)
{
    return key == Qt::Key_Shift || key == Qt::Key_Control || key == Qt::Key_Alt || key == Qt::Key_Meta ||
           key == Qt::Key_AltGr;
}

uint32_t modifiersFor(Qt::KeyboardModifiers modifiers)
{
    constexpr std::pair<Qt::KeyboardModifier, int> kBits[] = {
        {Qt::ShiftModifier, 0}, {Qt::ControlModifier, 2}, {Qt::AltModifier, 3}, {Qt::MetaModifier, 4}};
    uint32_t bits = 0;
    for (const auto& [modifier, bit] : kBits)
        bits |= modifiers & modifier ? 1U << bit : 0;
    return bits;
}

QDBusMessage questionAbout(const QKeyEvent& key)
{
    QString text = key.text();
    if (!text.isEmpty() && !text.front().isPrint() && !(key.modifiers() & Qt::ControlModifier))
        text.clear(); // the reader names Return and the like by itself
    QDBusArgument event;
    event.beginStructure();
    event << uint32_t(key.type() == QEvent::KeyRelease) << int32_t(key.nativeVirtualKey())
          << int32_t(key.nativeScanCode()) << int32_t(modifiersFor(key.modifiers()))
          << int32_t(QDateTime::currentMSecsSinceEpoch()) << text << !text.trimmed().isEmpty();
    event.endStructure();
    QDBusMessage question =
        QDBusMessage::createMethodCall("org.a11y.atspi.Registry", "/org/a11y/atspi/registry/deviceeventcontroller",
            "org.a11y.atspi.DeviceEventController", "NotifyListenersSync");
    question << QVariant::fromValue(event);
    return question;
}

// Qt looks at this before it sends an event. Since then a key may have opened the panel.
bool isBehindFilePanel(const QObject& receiver)
{
    const QWindow* const panel = QGuiApplication::modalWindow();
    const QWindow* const window = receiver.isWindowType() ? static_cast<const QWindow*>(&receiver)
                                  : receiver.isWidgetType()
                                      ? static_cast<const QWidget&>(receiver).window()->windowHandle()
                                      : nullptr;
    return panel && window && window != panel && window->type() != Qt::Popup && !panel->isAncestorOf(window) &&
           !QApplication::activePopupWidget();
}

void sendOn(QObject& receiver, QEvent& event)
{
    if (event.type() != QEvent::KeyRelease && isBehindFilePanel(receiver))
        return;
    has_waited = &event;
    // A composed letter was for whoever had the keyboard then. A key before it may have opened the field of a name.
    QObject* const composes = event.type() == QEvent::InputMethod ? QGuiApplication::focusObject() : nullptr;
    if (!isOfMouse(receiver, event))
        QCoreApplication::sendEvent(composes ? composes : &receiver, &event);
    else if (static_cast<QWindow&>(receiver).isVisible()) // a key may have closed it
        qApp->notify(&receiver, &event);                  // after sendEvent() Qt's controls wouldn't take the keyboard
    has_waited = nullptr;
}

// In the order in which they were pressed, whatever the order of the answers.
void passOn()
{
    for (auto& events = waitingEvents(); !events.empty() && events.front()->is_kept; events.pop_front()) {
        const WaitingEvent& next = *events.front();
        const auto send = [receiver = next.receiver, event = next.event] { sendOn(*receiver, *event); };
        if (!*next.is_kept && next.receiver)
            QMetaObject::invokeMethod(next.receiver, send, Qt::QueuedConnection);
    }
}

} // namespace

bool tellScreenReader(QWindow& window, const QKeyEvent& event)
{
    const QDBusConnection bus("a11y"); // as Qt calls it
    if (!QAccessible::isActive() || !bus.isConnected())
        return false;
    const QDBusPendingCall call = bus.asyncCall(questionAbout(event), kPatience);
    std::unique_ptr<QKeyEvent> copy(event.clone());
    if (onlyModifies(event.key())) {
        QCoreApplication::sendEvent(&window, copy.get());
        return true;
    }
    const auto key = std::make_shared<WaitingEvent>(WaitingEvent{&window, std::move(copy), std::nullopt});
    waitingEvents().push_back(key);
    auto* const answer = new QDBusPendingCallWatcher(call, qApp);
    QObject::connect(answer, &QDBusPendingCallWatcher::finished, [key](QDBusPendingCallWatcher* finished) {
        const QDBusPendingReply<bool> reply = *finished;
        key->is_kept = reply.isValid() && reply.value();
        finished->deleteLater();
        passOn();
    });
    return true;
}

bool waitsForKeys(QObject& receiver, const QEvent& event)
{
    if (&event == has_waited || waitingEvents().empty())
        return false;
    const bool is_from_mouse = event.spontaneous() && isOfMouse(receiver, event);
    if (!is_from_mouse && event.type() != QEvent::InputMethod && event.type() != QEvent::Shortcut)
        return false;
    const std::shared_ptr<QEvent> copy(event.clone());
    waitingEvents().push_back(std::make_shared<WaitingEvent>(WaitingEvent{&receiver, copy, false}));
    return true;
}

} // namespace platform
