#pragma once

#include <climits>
#include <cstdint>

// What the layout needs of the window whose controls it places. All lengths are pixels of that window.
class LGUILayoutOwner {
public:
    virtual ~LGUILayoutOwner() = default;

    virtual float CharacterWidth() const = 0;
    virtual float CharacterHeight() const = 0;
    virtual void SetItemRect(int32_t id, int x, int y, int width, int height) = 0;
    virtual void ShowItem(int32_t id, bool show) = 0;
};

// Lengths in a window's own measure, so that dialogs keep their proportions with every font and scale.
int LCharactersWide(const LGUILayoutOwner& owner, float count);
int LCharactersHigh(const LGUILayoutOwner& owner, float count);

inline constexpr int kUnlimited = INT_MAX;

enum class LLayoutAlign { Start, Centre, End };

// How much room an item needs and what it does with more.
struct LGUILayoutSize {
    int width = 0;
    int height = 0;
    int hStretch = 0; // its share of spare width; 0 keeps the width
    int vStretch = 0;
    LLayoutAlign hAlign = LLayoutAlign::Start; // in a cell wider than maxWidth
    LLayoutAlign vAlign = LLayoutAlign::Start;
    int colSpan = 1;
    int rowSpan = 1;
    int maxWidth = kUnlimited; // counts only when it stretches
    int maxHeight = kUnlimited;

    int LargestWidth() const { return hStretch ? maxWidth : width; }
    int LargestHeight() const { return vStretch ? maxHeight : height; }
};

// An element of a dialog's layout.
//
// Narrow windows are laid out at a lower detail level (2.0 is full): some groups then stack what otherwise stands side
// by side. Measuring at a level answers the next lower one at which the arrangement would change.
class LGUILayoutItem : public LGUILayoutSize {
public:
    static constexpr double kFullLevel = 2.0;

    explicit LGUILayoutItem(const LGUILayoutSize& size = {}) : LGUILayoutSize(size) {}
    virtual ~LGUILayoutItem() = default;
    LGUILayoutItem(const LGUILayoutItem&) = delete;
    LGUILayoutItem& operator=(const LGUILayoutItem&) = delete;

    virtual double MeasureAtLevel(double /* level */) { return kFullLevel; }
    virtual void SetWidth(int /* width */) {} // for the next Place; the height follows from it
    virtual void Place(LGUILayoutOwner& window, int x, int y, int width, int height) = 0;
    virtual void Show(LGUILayoutOwner& window, bool show) = 0;

    double Level() const { return m_level; }

protected:
    friend class LGUILayoutTable;
    friend class LGUILayoutAlternative;

    // The highest level at which the item fits into the width; it is measured at that level then.
    void MeasureForWidth(const LGUILayoutOwner& window, int available_width);

    double m_level = kFullLevel; // the answer of the last measuring
    bool m_is_root = true;       // nobody else chooses its level
};

class LGUILayoutSpace : public LGUILayoutItem {
public:
    using LGUILayoutItem::LGUILayoutItem;
    void Place(LGUILayoutOwner&, int, int, int, int) override {}
    void Show(LGUILayoutOwner&, bool) override {}
};

class LGUILayoutControl : public LGUILayoutItem {
public:
    LGUILayoutControl(int32_t id, const LGUILayoutSize& size) : LGUILayoutItem(size), m_id(id) {}
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override;

protected:
    int32_t m_id;
};

// A text beside an input: one line high and a pixel lower, so that both stand on one base line.
class LGUILayoutLabel : public LGUILayoutControl {
public:
    using LGUILayoutControl::LGUILayoutControl;
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
};
