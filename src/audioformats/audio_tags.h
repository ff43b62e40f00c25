#pragma once

#include "foundation/files/work_folder.h"

#include <cstdint>
#include <functional>
#include <map>
#include <string>
#include <string_view>

// A place in a sound that has a name.
struct LAudioMarker {
    uint32_t id = 0;
    std::string name;
    int64_t position = 0;
    int64_t end = 0;
    uint32_t position_type = 0; // 0: the list's own scale, 1: frames of the file
    uint32_t sample_rate = 0;
};

// What a file tells about its sound: texts by key, such as "TITLE", "ARTIST" or "TRACKNUMBER". What has no key of its
// own stands in a group: "ID3/TPE4". Markers are there, too: "marker_count", "marker_0_name" ...
class LAudioTags {
public:
    LAudioTags() = default;
    virtual ~LAudioTags() = default;
    LAudioTags(const LAudioTags&) = delete;
    LAudioTags& operator=(const LAudioTags&) = delete;

    using Values = std::map<std::string, std::string, std::less<>>;

    const Values& All() const { return m_values; }
    std::string Get(std::string_view key) const; // empty when it isn't there
    void Set(std::string_view key, std::string_view value);
    void SetGroupValue(std::string_view name, std::string_view value, std::string_view group);
    int64_t GetInt64(std::string_view key) const;
    void SetUInt(std::string_view key, uint32_t value);

    // Keeps a copy of a file, such as a picture, as long as these tags live. Gives its path, or nothing when that
    // failed.
    std::string AddAttachedFile(const std::string& path);

    // For who wants the texts only: thousands of markers take seconds.
    void LeaveOutMarkers() { m_keeps_markers = false; }
    bool KeepsMarkers() const { return m_keeps_markers; }

    // A marker that is there already, or counts in another rate than the list does, is left out.
    void AddMarker(const LAudioMarker& marker);
    int FindMarker(const LAudioMarker& marker) const; // -1: none has this name and place
    uint32_t GetFreeMarkerId() const;
    int64_t GetMarkerPosition(int marker) const;
    std::string GetMarkerName(int marker) const;
    uint32_t GetMarkerSampleRate() const { return uint32_t(GetInt64("marker_samplerate")); }
    void SetMarkerSampleRate(uint32_t rate) { SetUInt("marker_samplerate", rate); }
    void SetMarkerPosType(uint32_t type) { SetUInt("marker_postype", type); }

protected:
    // Brings positions of different types to one scale.
    virtual int64_t ConvertMarkerPosition(int64_t position, uint32_t /* type */) const { return position; }

private:
    Values m_values;
    LWorkFolder m_attach_folder;
    bool m_keeps_markers = true;
};
