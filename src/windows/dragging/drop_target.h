#pragma once

#include "painting/pixels.h"

#include <memory>
#include <string>
#include <vector>

namespace platform {
struct Drag;
}
class LViewBase;

// What was dropped: files, or the bytes of another kind of data.
struct LDropData {
    std::string type;
    std::vector<std::string> files; // sorted by name
    std::string bytes;
};

inline constexpr char kDroppedFiles[] = "text/uri-list";

// Follows what is dragged over a view, and takes it. The kinds of data are MIME types. Other programs are heard only by
// a target for files. Positions are pixels of the window.
class LDropTarget {
public:
    explicit LDropTarget(std::string accepted_type) : m_accepted_type(std::move(accepted_type)) {}
    virtual ~LDropTarget() { Detach(); }
    LDropTarget(const LDropTarget&) = delete;
    LDropTarget& operator=(const LDropTarget&) = delete;

    void Attach(LViewBase* view); // a window's content view: anywhere on the window
    void Detach();

    bool AcceptsFiles() const { return m_accepted_type == kDroppedFiles; }
    virtual bool AcceptsType(const std::string& type) const { return type == m_accepted_type; }
    virtual void OnDragEnter(LPixelPoint) {}
    virtual void OnDragOver(LPixelPoint) {}
    virtual void OnDragLeave() {}
    virtual void OnDrop(const LDropData& data, LPixelPoint point) = 0;

    // The view hands over what it hears.
    bool DragEntered(const platform::Drag& drag);
    void DragUpdated(const platform::Drag& drag);
    void DragExited();
    bool PerformDrop(const platform::Drag& drag);

private:
    std::string FindAcceptedType(const platform::Drag& drag) const; // empty without one
    LPixelPoint GetDropPoint(const platform::Drag& drag) const;

    const std::string m_accepted_type;
    std::weak_ptr<LViewBase> m_view;
};
