#pragma once

#include <QProxyStyle>
#include <QStyleOption>

namespace platform {

// How all controls look. A control that wants something else derives its style from this one.
class DesktopStyle : public QProxyStyle {
public:
    DesktopStyle() : QProxyStyle(QString("Fusion")) {}

    // Buttons have pictures only where we give them some; Qt would draw its own on those of its dialogs.
    int styleHint(
        StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* more) const override
    {
        return hint == SH_DialogButtonBox_ButtonsHaveIcons ? 0 : QProxyStyle::styleHint(hint, option, widget, more);
    }

    // Qt leaves the same room between the items of a menu however large the desktop's scale makes their text.
    QSize sizeFromContents(
        ContentsType type, const QStyleOption* option, const QSize& contents, const QWidget* widget) const override
    {
        constexpr int kRoom = 8, kUnscaled = 96;
        QSize size = QProxyStyle::sizeFromContents(type, option, contents, widget);
        if (type == CT_MenuItem && widget)
            size.rheight() += kRoom * (widget->logicalDpiY() - kUnscaled) / kUnscaled;
        return size;
    }

    using QProxyStyle::polish;

    // Under Plasma Qt derives the colour of what is switched off from that of buttons. Where these are black, as in
    // colours of strong contrast, nobody could read it.
    void polish(QPalette& palette) override
    {
        constexpr int kReadable = 40;
        QProxyStyle::polish(palette);
        for (const auto& [role, ground] : {std::pair(QPalette::WindowText, QPalette::Window),
                 {QPalette::ButtonText, QPalette::Button}, {QPalette::Text, QPalette::Base}}) {
            const QColor text = palette.color(QPalette::Active, role), behind = palette.color(QPalette::Active, ground);
            const bool is_dark = brightness(behind) < brightness(text);
            if (is_dark && brightness(palette.color(QPalette::Disabled, role)) < brightness(behind) + kReadable)
                palette.setColor(QPalette::Disabled, role,
                    QColor((text.red() + behind.red()) / 2, (text.green() + behind.green()) / 2,
                        (text.blue() + behind.blue()) / 2));
        }
    }

    // Fusion's outlines are darker than the window. On a dark desktop they would hide what there is to tick, to move or
    // to fill in.
    void drawPrimitive(
        PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override
    {
        const auto* const button = qstyleoption_cast<const QStyleOptionButton*>(option);
        const auto* const frame = qstyleoption_cast<const QStyleOptionFrame*>(option);
        const bool has_mark = element == PE_IndicatorCheckBox || element == PE_IndicatorRadioButton;
        if (button && has_mark && isDark(*option)) {
            const QStyleOptionButton light = outlined(*button);
            QProxyStyle::drawPrimitive(element, &light, painter, widget);
        } else if (frame && element == PE_FrameLineEdit && isDark(*option)) {
            const QStyleOptionFrame light = outlined(*frame);
            QProxyStyle::drawPrimitive(element, &light, painter, widget);
        } else {
            QProxyStyle::drawPrimitive(element, option, painter, widget);
        }
    }

    void drawComplexControl(ComplexControl control, const QStyleOptionComplex* option, QPainter* painter,
        const QWidget* widget) const override
    {
        const auto* const slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
        if (!slider || control != CC_Slider || !isDark(*option))
            return QProxyStyle::drawComplexControl(control, option, painter, widget);
        const QStyleOptionSlider light = outlined(*slider);
        QProxyStyle::drawComplexControl(control, &light, painter, widget);
    }

private:
    // As eyes see it: a full blue is dark and a full yellow is bright, though Qt calls both equally light.
    static int brightness(const QColor& color) { return qGray(color.rgb()); }

    static bool isDark(const QStyleOption& option) { return option.palette.window().color().lightness() < 128; }

    template<class Option>
    static Option outlined(Option option)
    {
        option.palette.setColor(QPalette::Window, QColor(0xB0, 0xB0, 0xB0));
        return option;
    }
};

} // namespace platform
