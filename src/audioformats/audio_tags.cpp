/*
 * Holds the tags of a sound as one sorted map of texts, with numbers and markers written into it
 * as texts, too. A marker is spread over several keys with its number in them; "marker_count" says
 * how far these numbers run, and the searches rely on there being no gaps. Copies of attached
 * files lie in a work folder that is made on first need.
 */
#include "audioformats/audio_tags.h"

#include "foundation/files/paths.h"
#include "foundation/texts/text_utilities.h"

#include <filesystem>

static std::string MarkerKey(int marker, std::string_view name)
{
    return "marker_" + std::to_string(marker) + "_" + std::string(name);
}

std::string LAudioTags::Get(std::string_view key) const
{
    const auto found = m_values.find(key);
    return found != m_values.end() ? found->second : "";
}

void LAudioTags::Set(std::string_view key, std::string_view value)
{
    m_values.insert_or_assign(std::string(key), std::string(value));
}

void LAudioTags::SetGroupValue(std::string_view name, std::string_view value, std::string_view group)
{
    Set(std::string(group) + "/" + std::string(name), value);
}

int64_t LAudioTags::GetInt64(std::string_view key) const
{
    return LStringToInt64(Get(key));
}

void LAudioTags::SetUInt(std::string_view key, uint32_t value)
{
    Set(key, std::to_string(value));
}

std::string LAudioTags::AddAttachedFile(const std::string& path)
{
    if (!m_attach_folder)
        m_attach_folder = LWorkFolder::Create();
    if (!m_attach_folder)
        return "";
    std::string copy;
    int number = 0;
    std::error_code error;
    // Counting starts at 0 each time and the extension is part of the name, so "0.jpg" and "0.png"
    // can stand side by side.
    do {
        copy = m_attach_folder.Path() + "/" + std::to_string(number++) + LGetFileExtension(path);
    } while (std::filesystem::exists(copy, error));
    return std::filesystem::copy_file(path, copy, error) ? copy : "";
}

void LAudioTags::AddMarker(const LAudioMarker& marker)
{
    if (!m_keeps_markers)
        return;
    // Positions of type 0 don't depend on a rate. For the others the list's rate has to match, so
    // set it before adding them.
    if (marker.position_type != 0 && marker.sample_rate != GetMarkerSampleRate())
        return;
    if (FindMarker(marker) >= 0)
        return;
    const int number = int(GetInt64("marker_count"));
    Set(MarkerKey(number, "id"), std::to_string(marker.id));
    Set(MarkerKey(number, "name"), marker.name);
    Set(MarkerKey(number, "pos"), std::to_string(marker.position));
    Set(MarkerKey(number, "posend"), std::to_string(marker.end));
    Set(MarkerKey(number, "postype"), std::to_string(marker.position_type));
    Set("marker_count", std::to_string(number + 1));
}

int LAudioTags::FindMarker(const LAudioMarker& marker) const
{
    // Both sides go through the same conversion, so markers of different types can match; id and
    // end don't count.
    const int64_t position = ConvertMarkerPosition(marker.position, marker.position_type);
    const int count = int(GetInt64("marker_count"));
    for (int i = 0; i < count; i++) {
        if (GetMarkerPosition(i) == position && GetMarkerName(i) == marker.name)
            return i;
    }
    return -1;
}

uint32_t LAudioTags::GetFreeMarkerId() const
{
    const int count = int(GetInt64("marker_count"));
    // Ids 1, 2 and 4 in use give 3. Each try walks the markers again.
    for (uint32_t id = 1;; id++) {
        int i = 0;
        while (i < count && GetInt64(MarkerKey(i, "id")) != id)
            ++i;
        if (i == count)
            return id;
    }
}

int64_t LAudioTags::GetMarkerPosition(int marker) const
{
    return ConvertMarkerPosition(GetInt64(MarkerKey(marker, "pos")), uint32_t(GetInt64(MarkerKey(marker, "postype"))));
}

std::string LAudioTags::GetMarkerName(int marker) const
{
    return Get(MarkerKey(marker, "name"));
}
