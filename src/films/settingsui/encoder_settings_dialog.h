#pragma once

#include "video/settings/video_output_settings.h"
#include "windows/dialogs/dialog.h"

#include <string>
#include <vector>

// A number or a switch of the settings.
class SettingsField {
public:
    SettingsField() = default;
    SettingsField(int32_t& number) : m_number(&number) {}
    SettingsField(bool& flag) : m_flag(&flag) {}

    int32_t Get() const { return m_number ? *m_number : *m_flag; }
    void Set(int32_t value)
    {
        if (m_number)
            *m_number = value;
        else
            *m_flag = value != 0;
    }
    bool operator==(const SettingsField&) const = default;

private:
    int32_t* m_number = nullptr;
    bool* m_flag = nullptr;
};

// A line of a dialog: a text, and the control for a field.
struct SettingsRow {
    enum class Kind {
        Group,   // a frame around the lines up to the next one
        Radio,   // one choice of a field
        Check,   // with `number` an up-down field stands beside it, which counts while it is checked
        List,    // one of the items
        Number,  // one of the items, or what the person types, from `least` to `largest`
        Quality, // the same with a name of quality in place of the bitrate
        UpDown,  // a number from `least` to `largest`
        Button,  // sends the id of its field
    };
    struct Item {
        std::string text;
        int32_t value;
    };

    Kind kind;
    std::string text;
    SettingsField field = {};
    int32_t value = 0; // of the radio button; of a list for a field that has none of its items
    std::vector<Item> items = {};
    int32_t least = 0;
    int32_t largest = 0;
    const char* tip = nullptr;
    QualitySettings* quality = nullptr; // its bitrate is the field
    SettingsField number = {};
    const int32_t* maximum = nullptr; // another row's field, which this one may not exceed
};

std::vector<SettingsRow::Item> LNumberItems(const std::vector<int32_t>& numbers); // whose texts are their values
SettingsRow LQualityRow(const char* text, QualitySettings& quality, const std::vector<int32_t>& bitrates,
    int32_t largest, const char* tip = nullptr);
SettingsRow LLosslessRow(QualitySettings& quality);
SettingsRow LKeyFrameRow(QualitySettings& quality);

// The base of the dialogs with the settings of films. Each is a list of rows; only what is a format's own has code. A
// dialog works on a copy of the settings, so that nothing changes before OK.
class EncoderSettingsDialog : public LDialog {
public:
    explicit EncoderSettingsDialog(const VideoOutputSettings& present) : settings(present) {}

    bool Show(platform::View* parent); // true after OK
    virtual void Save() const { settings.Save(); }

    VideoOutputSettings settings;

protected:
    virtual const char* Title() const { return GetFilmFormat(settings.format).title; }
    virtual std::vector<SettingsRow> Rows() = 0;
    virtual bool HasDefaultsButton() const { return true; }
    virtual void TakeDefaults(const VideoOutputSettings& defaults) = 0; // for the settings of this format

    // Controls by the field that they change; `value` tells radio buttons apart.
    int32_t ControlOf(const SettingsField& field, int32_t value = 0);
    int32_t Chosen(const SettingsField& field); // of a quality row: the bitrate, below 0 for a name
    void Choose(const SettingsField& field, int32_t value);
    void SetItems(const SettingsField& field, std::vector<SettingsRow::Item> items); // chooses the field's value
    void EnableRow(const SettingsField& field, bool enable);
    void ShowRow(const SettingsField& field, bool show);
    bool Refuse(int32_t control, std::string_view reason); // answers false, as OnOK then does

    bool OnOK() override;
    void OnInitDialog() override;
    void OnUpdate() override;
    void OnHelp() override;
    void OnCommand(int32_t command, int32_t extra) override;

private:
    int32_t IdOf(const SettingsRow& row) const;
    SettingsRow* FindRow(const SettingsField& field, int32_t value = 0);
    void CreateControls();
    void CreateRow(const SettingsRow& row, double y, double label_width, double width);
    void FillControls();
    void FillRow(const SettingsRow& row);
    int32_t ChosenIn(const SettingsRow& row) const;
    bool IsInUse(int32_t control) const;
    bool StoreRow(SettingsRow& row);

    std::vector<SettingsRow> m_rows;
};
