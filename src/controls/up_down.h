#pragma once

#include "controls/number_text.h"
#include "platform/ui/text_field.h"
#include "windows/content_view.h"

#include <memory>
#include <string>

// A number in a text field, with two arrows that change it in steps. The field's id is the control's plus one.
//
// What the user changes is sent as the control's id, or the command set for changes of the field's text; a value that
// the program sets is sent as the field's id. Out of range values can be typed; a tip says so when the field is left,
// and a dialog with one doesn't end with OK.
class LUpDownField : public platform::View, public LControlGroup {
public:
    LUpDownField(const platform::Rect& frame, int32_t id);

    void setReadOnly(bool read_only);
    void setDecimals(int decimals);
    void setRange(double minimum, double maximum, double step);
    double min() const { return m_minimum; }
    double max() const { return m_maximum; }
    void setValue(double value);
    double value() const; // as typed
    bool checkRange();    // false, and the person is told, when it lies outside

    platform::TextField& field() const;
    platform::View& arrows() const;

    bool isEnabled() const override;
    void setEnabled(bool enabled) override;
    void frameDidChange() override;

private:
    class Field;
    class Arrows;

    static LUpDownField* Owner(const platform::View& part);
    void fieldLeft();
    void stepped();

    std::shared_ptr<Field> m_field;
    std::shared_ptr<Arrows> m_arrows;
    double m_minimum = 0;
    double m_maximum = 100;
    int m_decimals = kAnyDecimals;
    bool m_telling = false;
};

// Whether all numbers in a view that can be changed are within their ranges. The person is led to the first that isn't.
bool LCheckNumbers(const platform::View& view);
