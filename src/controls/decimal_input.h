#pragma once

#include <cstdint>
#include <memory>

class LUpDownField;
class LWindow;

// Makes an up-down field of a window take a number with decimals, such as a frame rate. Its arrows change it by the
// step. Without such a field nothing happens, and the value is 0.
class LDecimalInputControl {
public:
    void Attach(LWindow& window, int32_t id, int decimals, double minimum, double maximum, double step);

    void SetValue(double value);
    double GetValue() const; // as typed, also out of the range

private:
    std::weak_ptr<LUpDownField> m_field;
};
