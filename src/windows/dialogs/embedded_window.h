#pragma once

#include "windows/dialogs/dialog.h"
#include "windows/scroll_view.h"

// A dialog that lives inside another window, such as a page of a wizard. With scrollers it may be larger than what its
// host shows of it. All sizes are pixels.
class LEmbeddedWindow : public LDialog {
public:
    explicit LEmbeddedWindow(bool horizontal_scroller = false, bool vertical_scroller = false);

    void Create(LWindow& host, int32_t width, int32_t height);
    void CreateFromGenData(LWindow& host, const LDialogGenData& description);

    // Where it stands in its host.
    void SetRect(int32_t x, int32_t y, int32_t width, int32_t height);

    // How much there is to see; 0: as much as the host has.
    void SetContentSize(int32_t width, int32_t height);
    void SetSize(int32_t width, int32_t height) override { SetContentSize(width, height); }
    LPixelSize GetContentSize() const;
    LPixelSize GetVisibleSize() const; // without the scrollers
    int32_t GetClientWidth() const;    // with them
    int32_t GetClientHeight() const;

    virtual void SetEnabled(bool enabled);

    void OnInitDialog() override = 0;
    void OnHelp() override { PostCommandToParent(kCommandHelp); }
    void LayoutControls(int32_t x, int32_t y, int32_t width, int32_t height) override;
    void Relayout() override;

private:
    bool AttachToParent(LWindow& host);
    void Initialise(LPixelSize size);
    bool HasScroller() const { return m_horizontal_scroller || m_vertical_scroller; }

    LScrollView m_scroller; // attached only when a scroller is wanted
};
