#pragma once

#include "platform/ui/decorations.h"
#include "platform/ui/label.h"

#include <cstdint>
#include <string>

// What a window shows beside the controls that take input. Only the link does something.

class LGroupBox : public platform::GroupBox {
public:
    LGroupBox(const platform::Rect& frame, const std::string& title) : GroupBox(frame, title)
    {
        setInsets({3, 0, 3, 0});
    }
};

// Opens its address, or sends its id as a command when it has none.
class LHyperLink : public platform::Link {
public:
    using platform::Link::Link;

    void setURL(const std::string& address) { m_address = address; }
    void didClick() override;

private:
    std::string m_address;
};
