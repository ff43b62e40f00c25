/*
 * Puts a Qt button widget behind each Button and turns its signals and mouse events into didPress,
 * didRelease and didClick. What the program sets is stored in the Button, and dress() writes it to
 * the widget anew, which is also how a widget replaced by setKind gets its look. Whether the
 * button is on is stored only in the widget. Radio groups are gathered from the superview's
 * subviews when needed; setOn, the Tab order and the arrow keys all build on that.
 */
#include "platform/ui/button.h"

#include "platform/base/loop.h"
#include "platform/ui/accessibility_qt.h"
#include "platform/ui/command_link_qt.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/picture_icon_qt.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/view_qt.h"
#include "platform/ui/window.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QMouseEvent>
#include <QPushButton>
#include <QRadioButton>
#include <QSignalBlocker>
#include <QStyleOptionToolButton>
#include <QStylePainter>
#include <QToolButton>
#include <algorithm>

namespace platform {

namespace {

// Tells where a click came from: the mouse is pressed and let go, a key does both at once.
template<class Base>
class Clicked : public Base {
public:
    // The Button is still under construction when this runs, so the reference may be kept here but
    // not used.
    explicit Clicked(Button& button) : m_button(button)
    {
        QObject::connect(this, &QAbstractButton::clicked, this, [this] {
            if (!canBePressed(m_button))
                return;
            // Qt has just flipped the radio button, so a click on one that was on has turned it
            // off. This turns it on again, and the others of its group off.
            if (m_button.kind() == ButtonKind::Radio)
                m_button.setOn(true);
            // With the mouse, Qt sends this signal from within Base::mouseReleaseEvent, while
            // m_mouse_is_down is still true. The click is then only noted, and mouseReleaseEvent
            // reports it after the release. A key or click() has no such end, so act() reports
            // everything at once.
            m_was_clicked = true;
            if (!m_mouse_is_down)
                act();
        });
        QObject::connect(this, &QAbstractButton::toggled, this, [this] {
            if (!m_is_clicking) // nor is it the program, see setOn
                toggledFromOutside();
        });
    }

protected:
    void nextCheckState() override
    {
        // Qt comes through here for clicks by mouse, key or click(), and sends toggled from
        // inside. The mark keeps that signal from being taken for an outside change, which would
        // report the click a second time.
        m_is_clicking = true;
        Base::nextCheckState();
        m_is_clicking = false;
    }

    void focusInEvent(QFocusEvent* event) override
    {
        Base::focusInEvent(event);
        this->setFocusPolicy(Qt::NoFocus); // Qt would let a radio button take the focus by itself from now on
    }

    void mousePressEvent(QMouseEvent* event) override
    {
        // Qt goes first, so that the button already looks pressed when didPress runs.
        Base::mousePressEvent(event);
        if (event->button() != Qt::LeftButton)
            return;
        m_mouse_is_down = true;
        m_was_clicked = false;
        m_button.didPress();
    }

    void mouseReleaseEvent(QMouseEvent* event) override
    {
        Base::mouseReleaseEvent(event); // shows the button released before anything is done
        // A release whose press didn't arrive here, or one of another mouse button, is passed
        // over.
        if (event->button() != Qt::LeftButton || !std::exchange(m_mouse_is_down, false))
            return;
        // Told even when the pointer has left the button; didClick follows only if Qt counted the
        // release as a click.
        m_button.didRelease();
        if (std::exchange(m_was_clicked, false))
            m_button.didClick();
    }

private:
    void act()
    {
        m_was_clicked = false;
        // The same order as with the mouse, so that whoever listens needn't tell keys from clicks.
        m_button.didPress();
        m_button.didRelease();
        m_button.didClick();
    }

    // By an assistive program, which isn't to wait for a dialog that opens.
    void toggledFromOutside()
    {
        if (!canBePressed(m_button)) {
            // Qt has already switched the state, so a refused press must be switched back. Without
            // the blocker that would send toggled again and end up here once more.
            const QSignalBlocker silent(this);
            this->setChecked(!this->isChecked());
            return;
        }
        if (m_button.kind() == ButtonKind::Radio)
            m_button.setOn(true);
        // Posted, so that the caller gets its answer before didClick runs. The button may be gone
        // by then, hence the weak pointer.
        post([button = std::weak_ptr(m_button.template shared<Button>())] {
            if (const auto still_there = button.lock())
                still_there->didClick();
        });
    }

    Button& m_button; // held while it is called, see events.cpp
    bool m_mouse_is_down = false;
    bool m_was_clicked = false;
    bool m_is_clicking = false;
};

// Qt's own centres a title without a picture, whatever the button wants, and leaves no room around a picture that
// stands before a title.
class ToolButton : public QToolButton {
public:
    bool titleIsLeft = false;

protected:
    void paintEvent(QPaintEvent* event) override
    {
        const bool has_picture_before_title = toolButtonStyle() == Qt::ToolButtonTextBesideIcon;
        // Two cases are painted here: a picture before the title, and a title at the left without
        // a picture. The rest is left to Qt.
        if (!has_picture_before_title && !(titleIsLeft && icon().isNull())) {
            QToolButton::paintEvent(event);
            return;
        }
        QStylePainter painter(this);
        QStyleOptionToolButton option;
        initStyleOption(&option);
        // The style draws only the frame and background, since text and picture are emptied in the
        // option; both are drawn by hand afterwards.
        option.text.clear();
        option.icon = QIcon();
        painter.drawComplexControl(QStyle::CC_ToolButton, option);

        const int margin = style()->pixelMetric(QStyle::PM_ButtonMargin, &option, this);
        QRect content = rect().adjusted(margin, 0, -margin, 0);
        if (has_picture_before_title) {
            // Moving the left edge keeps the right one. With a margin of 6, a picture 16 wide and
            // a button 100 wide, the picture starts at 12 and the title at 34, which leaves 60 for
            // the title.
            content.setLeft(2 * margin);
            painter.drawItemPixmap(content, Qt::AlignLeft | Qt::AlignVCenter,
                icon().pixmap(iconSize(), isEnabled() ? QIcon::Normal : QIcon::Disabled));
            content.setLeft(content.left() + iconSize().width() + margin);
        }
        // dress() has doubled each ampersand for Qt's own drawing. Here no mnemonics are asked
        // for, so a doubled one would show as two and also be measured as two.
        painter.drawItemText(content, Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(),
            fontMetrics().elidedText(text().replace("&&", "&"), Qt::ElideRight, content.width()), QPalette::ButtonText);
    }
};

// Pressing, keys and focus come from QAbstractButton, the looks from the view's own painting.
class PaintedButton : public QAbstractButton {
protected:
    void paintEvent(QPaintEvent* event) override { paintView(*this, *event); }
};

// Each kind is wrapped in Clicked, so that they report in the same way. Push and Help share a
// widget; only dress() tells them apart.
std::unique_ptr<QWidget> makeWidget(Button& button, ButtonKind kind)
{
    switch (kind) {
    case ButtonKind::Flat:
        return std::make_unique<Clicked<ToolButton>>(button);
    case ButtonKind::CheckBox:
        return std::make_unique<Clicked<QCheckBox>>(button);
    case ButtonKind::Radio: {
        auto radio = std::make_unique<Clicked<QRadioButton>>(button);
        // Groups are our own business; Qt would take all radio buttons of the window for one.
        auto* const alone = new QButtonGroup(radio.get());
        // In a group the group's setting decides and not autoExclusive, which dress() turns on for
        // radio buttons. The group is a child of the button and goes with it.
        alone->setExclusive(false);
        alone->addButton(radio.get());
        return radio;
    }
    case ButtonKind::CommandLink:
        return std::make_unique<Clicked<CommandLinkWidget>>(button);
    case ButtonKind::Painted:
        return std::make_unique<Clicked<PaintedButton>>(button);
    case ButtonKind::Push:
    case ButtonKind::Help:
        break;
    }
    return std::make_unique<Clicked<QPushButton>>(button);
}

QAbstractButton& buttonOf(const Button& button)
{
    // Holds because Clicked, which makeWidget puts around each kind, works only on top of a
    // QAbstractButton.
    return static_cast<QAbstractButton&>(widgetOf(button));
}

} // namespace

Button::Button(const Rect& frame, ButtonKind kind)
    : Control(frame, nativePeer(platform::makeWidget(*this, kind))), m_kind(kind)
{
    dress();
}

void Button::setKind(ButtonKind kind)
{
    if (kind == std::exchange(m_kind, kind))
        return;
    // Read before the old widget goes, as the state is stored nowhere else. It is set again only
    // after dress(), because Qt ignores setChecked on a button that isn't checkable yet. A check
    // box that was on and becomes a radio button turns off the others of its group.
    const bool on = isOn();
    replaceWidget(*this, platform::makeWidget(*this, kind));
    dress();
    setOn(on);
}

// Gives the widget all that the button has been told.
void Button::dress()
{
    // Can run at any time and as often as needed: it sets every property from the members and
    // doesn't depend on what the widget had before, apart from the tooltip.
    QAbstractButton& button = buttonOf(*this);
    // A click on the others leaves the keyboard where it is: with the list that they do something with.
    peer().focusOnClick = m_kind == ButtonKind::CheckBox || m_kind == ButtonKind::Radio;
    const bool shows_picture = m_picture_place != PicturePlace::None && !m_picture.isEmpty();
    const Size size = m_picture.size();
    button.setIcon(shows_picture ? iconOf(m_picture) : QIcon());
    // Fractions are cut off: a width of 17 at a scale of 1.25 gives 21.25 and so 21.
    button.setIconSize(QSize(int(size.width * scale()), int(size.height * scale())));
    // Qt takes a single ampersand for the mark of a shortcut letter, so "Save & Close" is handed
    // over as "Save && Close".
    button.setText(m_kind == ButtonKind::Help               ? QStringLiteral("?")
                   : m_picture_place == PicturePlace::Alone ? QString()
                                                            : QString::fromStdString(m_title).replace("&", "&&"));
    // Takes the title as it was given, without doubled ampersands, and also when only the picture
    // is shown. A button without a title is called by its tooltip.
    setSpokenName(button, !m_title.empty()             ? QString::fromStdString(m_title)
                          : m_kind == ButtonKind::Help ? QStringLiteral("Help")
                                                       : button.toolTip());
    button.setAutoExclusive(m_kind == ButtonKind::Radio);
    // When a button stops being checkable, Qt also turns it off.
    button.setCheckable(m_stays_down || m_kind == ButtonKind::CheckBox || m_kind == ButtonKind::Radio);
    if (auto* const flat = qobject_cast<QToolButton*>(&button)) {
        // ToolButton has no meta-object of its own, so the cast above can ask only for its base.
        // For the flat kind makeWidget creates a ToolButton, which makes this cast hold.
        static_cast<ToolButton*>(flat)->titleIsLeft = m_title_left;
        flat->setAutoRaise(m_border_under_pointer);
        flat->setToolButtonStyle(!shows_picture                           ? Qt::ToolButtonTextOnly
                                 : m_picture_place == PicturePlace::Alone ? Qt::ToolButtonIconOnly
                                 : m_picture_place == PicturePlace::Above ? Qt::ToolButtonTextUnderIcon
                                                                          : Qt::ToolButtonTextBesideIcon);
    }
    if (auto* const push = qobject_cast<QPushButton*>(&button)) {
        // Otherwise Qt would make a push button the default one as soon as it has the focus. Here
        // only the key that was set decides, and a button without a key isn't the default.
        push->setAutoDefault(false);
        push->setDefault(m_key == kKeyReturn);
    }
    if (m_kind == ButtonKind::CommandLink)
        static_cast<CommandLinkWidget&>(button).setNote(QString::fromStdString(m_note));
}

void Button::scaleDidChange()
{
    // The picture's size in pixels depends on the scale.
    dress();
}

void Button::setTitle(const std::string& title)
{
    m_title = title;
    dress();
}

void Button::setPicture(const Picture& picture, PicturePlace place)
{
    m_picture = picture;
    m_picture_place = place;
    dress();
}

void Button::setPicturePlace(PicturePlace place)
{
    if (place != std::exchange(m_picture_place, place))
        dress();
}

void Button::setTitleLeft(bool left)
{
    m_title_left = left;
    dress();
}

void Button::setNote(const std::string& note)
{
    m_note = note;
    dress();
}

// The radio buttons beside this one that share its group number, itself included, in the order of
// the subviews. Empty for other kinds and without a superview, which the callers use to treat
// those as ungrouped.
std::vector<Button*> Button::radioGroup() const
{
    std::vector<Button*> group;
    if (m_kind == ButtonKind::Radio && superview())
        for (const std::shared_ptr<View>& view : superview()->subviews())
            if (auto* const button = dynamic_cast<Button*>(view.get());
                button && button->m_kind == ButtonKind::Radio && button->m_radio_group == m_radio_group)
                group.push_back(button);
    return group;
}

void Button::setOn(bool on)
{
    const auto set = [](const Button& button, bool is_on) {
        // Keeps toggled from reaching toggledFromOutside: a change by the program must not report
        // a click.
        const QSignalBlocker silent(&buttonOf(button));
        buttonOf(button).setChecked(is_on);
    };
    // Only turning on touches the others, so setOn(false) can leave a group with none on. The last
    // line serves buttons without a group.
    if (on)
        for (const Button* const other : radioGroup())
            set(*other, other == this);
    set(*this, on);
}

bool Button::isOn() const
{
    return buttonOf(*this).isChecked();
}

bool Button::isPressed() const
{
    return buttonOf(*this).isDown();
}

void Button::setStaysDown(bool stays)
{
    m_stays_down = stays;
    dress();
}

void Button::setBorderOnlyUnderPointer(bool only)
{
    m_border_under_pointer = only;
    dress();
}

void Button::setKey(std::optional<uint16_t> key_code)
{
    m_key = key_code;
    dress();
}

void Button::click()
{
    // Goes through Qt, which ignores it on a disabled button and otherwise sends clicked, so
    // didPress, didRelease and didClick follow as for a key.
    buttonOf(*this).click();
}

std::vector<Button*> Button::usableRadioGroup() const
{
    std::vector<Button*> group = radioGroup();
    std::erase_if(
        group, [](const Button* button) { return !button->isEnabled() || button->isHiddenOrHasHiddenAncestor(); });
    return group;
}

bool Button::canBecomeKeyView() const
{
    // A radio group is a single stop for Tab. Buttons of other kinds have an empty group and
    // always pass.
    const std::vector<Button*> group = usableRadioGroup();
    const Responder* const focused = window() ? window()->firstResponder() : nullptr;
    // The program may have turned on another one than that which has the keyboard.
    const auto rank = [focused](const Button* button) { return button == focused ? 2 : int(button->isOn()); };
    // The focused button ranks 2, one that is on 1, the others 0, and among equals the first wins.
    // Of three with the second on, the ranks are 0, 1, 0 and Tab stops at the second; with the
    // focus on the third they are 0, 1, 2 and it is the third. With none on or focused it is the
    // first.
    const auto stop = std::max_element(
        group.begin(), group.end(), [&rank](const Button* a, const Button* b) { return rank(a) < rank(b); });
    return stop == group.end() || this == *stop;
}

// Return presses the button to which the user went with Tab. Until then no focus is seen, and it belongs to the default
// button.
bool Button::takesReturn() const
{
    return m_kind != ButtonKind::CheckBox && m_kind != ButtonKind::Radio &&
           widgetOf(*this).window()->testAttribute(Qt::WA_KeyboardFocusChange);
}

bool Button::keyDown(const Event& event)
{
    if ((event.keyCode == kKeyReturn || event.keyCode == kKeyEnter) && takesReturn()) {
        click();
        return true;
    }
    const bool back = event.keyCode == kKeyUp || event.keyCode == kKeyLeft;
    const bool forward = event.keyCode == kKeyDown || event.keyCode == kKeyRight;
    if (!back && !forward)
        return false;
    const std::vector<Button*> group = usableRadioGroup();
    // Covers other kinds too, whose group is empty: their arrow keys stay unhandled and are free
    // for others.
    if (group.size() < 2)
        return false;
    const size_t self = std::find(group.begin(), group.end(), this) - group.begin();
    // Wraps at both ends. In a group of three, back from 0 gives (0 + 2) % 3 = 2 and forward from
    // 2 gives 3 % 3 = 0. Adding the size less one, instead of subtracting one, keeps the unsigned
    // index from running below zero.
    Button& next = *group[(self + (back ? group.size() - 1 : 1)) % group.size()];
    // Moving the focus or the click may take the button out of its superview; this keeps it alive
    // until both are done.
    const std::shared_ptr<View> held = next.shared<View>();
    // When the focus can't move, the choice stays as well, yet the key counts as handled.
    if (window()->makeFirstResponder(&next)) {
        revealInScrollViews(next);
        next.click();
    }
    return true;
}

bool Button::performKeyEquivalent(const Event& event)
{
    // Enter on the number pad counts as Return, so a default button answers to both.
    const uint16_t key = event.keyCode == kKeyEnter ? uint16_t(kKeyReturn) : event.keyCode;
    // Caps Lock is the one modifier that doesn't matter. A button without a key matches nothing,
    // and a disabled one leaves the key unhandled.
    if (key != m_key || event.modifiers & ~kCapsLock || !isEnabled())
        return false;
    click();
    return true;
}

} // namespace platform
