/*
 * Turns the drag notices that a view passes on into calls of the virtual handlers. DragEntered
 * decides whether the drag is wanted; DragUpdated and DragExited pass on without checking again.
 * PerformDrop looks for the type anew and fetches the data before it calls OnDrop.
 */
#include "windows/dragging/drop_target.h"

#include "foundation/texts/text_utilities.h"
#include "platform/ui/drag.h"
#include "windows/screens.h"
#include "windows/view_base.h"

#include <algorithm>
#include <cmath>

using platform::Drag;

void LDropTarget::Attach(LViewBase* view)
{
    Detach();
    if (!view)
        return;
    m_view = view->shared<LViewBase>();
    view->setDropTarget(this);
}

void LDropTarget::Detach()
{
    if (const auto view = m_view.lock(); view && view->dropTarget() == this)
        view->setDropTarget(nullptr);
    m_view.reset();
}

std::string LDropTarget::FindAcceptedType(const Drag& drag) const
{
    // The first accepted type in the drag's own order wins. If that is an empty list of files, the
    // result is empty and later types aren't tried.
    const auto type = std::find_if(
        drag.types.begin(), drag.types.end(), [this](const std::string& type) { return AcceptsType(type); });
    const bool is_empty = type == drag.types.end() || (*type == kDroppedFiles && drag.files.empty());
    return is_empty ? std::string() : *type;
}

LPixelPoint LDropTarget::GetDropPoint(const Drag& drag) const
{
    const double scale = LGetViewBackingScale(m_view.lock().get());
    // Rounds down on both sides of zero: at scale 2, 10.75 gives 21, and -0.25 gives -1 where a
    // plain cast would give 0.
    return {int32_t(std::floor(drag.location.x * scale)), int32_t(std::floor(drag.location.y * scale))};
}

bool LDropTarget::DragEntered(const Drag& drag)
{
    if (FindAcceptedType(drag).empty())
        return false;
    OnDragEnter(GetDropPoint(drag));
    return true;
}

void LDropTarget::DragUpdated(const Drag& drag)
{
    OnDragOver(GetDropPoint(drag));
}

void LDropTarget::DragExited()
{
    OnDragLeave();
}

bool LDropTarget::PerformDrop(const Drag& drag)
{
    LDropData data{FindAcceptedType(drag), {}, {}};
    if (data.type.empty())
        return false;
    if (data.type == kDroppedFiles) {
        data.files = drag.files;
        // Stable, so that paths differing only in case keep the order they had in the drag.
        std::stable_sort(data.files.begin(), data.files.end(),
            [](const std::string& a, const std::string& b) { return LCompareNoCase(a, b) < 0; });
    } else {
        data.bytes = drag.data(data.type);
    }
    OnDrop(data, GetDropPoint(drag));
    return true;
}
