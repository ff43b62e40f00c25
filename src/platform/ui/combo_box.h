#pragma once

#include "platform/graphics/picture.h"
#include "platform/ui/text_field.h"

#include <string>

namespace platform {

// A text field with a list of texts to choose from.
class ComboBox : public TextField {
public:
    explicit ComboBox(const Rect& frame = {});

    // Rows count all that is in the list, separators too.
    int addItem(const std::string& text, const Picture& picture = {}, const Picture& selectedPicture = {});
    void addSeparator();
    int rowCount() const;
    std::string rowText(int row) const;
    void select(int row);    // takes its text over
    int selectedRow() const; // -1: none
    void stopCompleting();   // what is typed stays as it is; at first a text of the list that begins like it is taken

    bool isOpen() const;
    virtual void didSelect() {}
};

} // namespace platform
