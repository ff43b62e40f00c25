#pragma once

#include <climits>
#include <cstdint>
#include <memory>
#include <vector>

// What the layout needs of the window whose controls it places. All lengths are pixels of that window.
class LGUILayoutOwner {
public:
    virtual ~LGUILayoutOwner() = default;

    virtual float CharacterWidth() const = 0;
    virtual float CharacterHeight() const = 0;
    virtual void SetItemRect(int32_t id, int x, int y, int width, int height) = 0;
    virtual void ShowItem(int32_t id, bool show) = 0;
    virtual bool IsItemVisible(int32_t id) const = 0;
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
    static constexpr int32_t kNoId = -1;

    explicit LGUILayoutItem(const LGUILayoutSize& size = {}) : LGUILayoutSize(size) {}
    virtual ~LGUILayoutItem() = default;
    LGUILayoutItem& operator=(const LGUILayoutItem&) = delete;
    virtual std::unique_ptr<LGUILayoutItem> Clone() const = 0; // for the same window

    bool visible = true; // false: it takes no room, and its controls are left alone

    double Measure() { return MeasureAtLevel(kFullLevel); }
    virtual double MeasureAtLevel(double /* level */) { return kFullLevel; }
    virtual void SetWidth(int /* width */) {} // for the next Place; the height follows from it
    virtual void Place(LGUILayoutOwner& window, int x, int y, int width, int height) = 0;
    virtual void Show(LGUILayoutOwner& window, bool show) = 0;
    virtual bool IsVisible(const LGUILayoutOwner& window) const = 0; // any of its controls

    double Level() const { return m_level; }
    virtual double LevelForWidth(const LGUILayoutOwner& window, int width) const; // where measuring begins

    // What a table gave to the last item that it placed.
    virtual int GetLastPlacedWidth() const { return 0; }
    virtual int GetLastPlacedHeight() const { return 0; }

    // By the ids of the controls.
    virtual int32_t GetId() const { return kNoId; }
    virtual LGUILayoutItem* FindItem(int32_t /* id */) { return nullptr; }
    virtual void FindAllById(int32_t /* id */, std::vector<LGUILayoutItem*>& /* found */) {}
    virtual void CollectIds(std::vector<int32_t>& /* ids */) const {}

protected:
    friend class LGUILayoutTable;
    friend class LGUILayoutAlternative;

    LGUILayoutItem(const LGUILayoutItem&) = default;

    // Measures it at the highest level at which it fits into the width, and gives it that width.
    void FitWidth(const LGUILayoutOwner& window, int available_width);

    double m_level = kFullLevel; // the answer of the last measuring
    bool m_is_root = true;       // nobody else chooses its level
};

class LGUILayoutSpace : public LGUILayoutItem {
public:
    using LGUILayoutItem::LGUILayoutItem;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutSpace>(*this); }
    void Place(LGUILayoutOwner&, int, int, int, int) override {}
    void Show(LGUILayoutOwner&, bool) override {}
    bool IsVisible(const LGUILayoutOwner&) const override { return false; }
};

class LGUILayoutControl : public LGUILayoutItem {
public:
    LGUILayoutControl(int32_t id, const LGUILayoutSize& size) : LGUILayoutItem(size), m_id(id) {}
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutControl>(*this); }
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
    void Show(LGUILayoutOwner& window, bool show) override { window.ShowItem(m_id, show); }
    bool IsVisible(const LGUILayoutOwner& window) const override { return window.IsItemVisible(m_id); }
    int32_t GetId() const override { return m_id; }
    LGUILayoutItem* FindItem(int32_t id) override { return id == m_id ? this : nullptr; }
    void FindAllById(int32_t id, std::vector<LGUILayoutItem*>& found) override;
    void CollectIds(std::vector<int32_t>& ids) const override { ids.push_back(m_id); }

protected:
    int32_t m_id;
};

// A text beside an input: one line high and a pixel lower, so that both stand on one base line.
class LGUILayoutLabel : public LGUILayoutControl {
public:
    using LGUILayoutControl::LGUILayoutControl;
    std::unique_ptr<LGUILayoutItem> Clone() const override { return std::make_unique<LGUILayoutLabel>(*this); }
    void Place(LGUILayoutOwner& window, int x, int y, int width, int height) override;
};
