#include "platform/graphics/program_pictures.h"

#include <QFile>
#include <map>
#include <mutex>

static void loadResources()
{
    Q_INIT_RESOURCE(pictures);
}

namespace platform {

namespace {

struct Entry {
    QString file;
    std::optional<Point> hot_spot;
};

std::map<int, Entry> readManifest()
{
    loadResources();
    QFile manifest(":/pictures/manifest.tsv");
    std::map<int, Entry> entries;
    if (!manifest.open(QIODevice::ReadOnly))
        return entries;
    manifest.readLine(); // the names of the columns
    while (!manifest.atEnd()) {
        const QStringList columns = QString::fromUtf8(manifest.readLine()).split('\t');
        Entry entry{":/pictures/" + columns.value(1), {}};
        const QStringList hot_spot = columns.value(5).split(',');
        if (hot_spot.size() == 2)
            entry.hot_spot = Point{hot_spot[0].toDouble(), hot_spot[1].toDouble()};
        entries.emplace(columns.value(0).toInt(), entry);
    }
    return entries;
}

const std::map<int, Entry>& manifest()
{
    static const std::map<int, Entry> entries = readManifest();
    return entries;
}

} // namespace

// Each picture is kept once it was asked for, and with it the sizes in which it was drawn.
Picture programPicture(int number)
{
    const auto entry = manifest().find(number);
    if (entry == manifest().end())
        return {};
    static std::mutex mutex;
    static std::map<int, Picture> pictures;
    const std::lock_guard lock(mutex);
    Picture& picture = pictures[number];
    if (picture.isEmpty())
        picture = Picture::load(entry->second.file.toStdString());
    return picture;
}

std::optional<Point> programCursorHotSpot(int number)
{
    const auto entry = manifest().find(number);
    return entry == manifest().end() ? std::nullopt : entry->second.hot_spot;
}

std::vector<int> programPictureNumbers()
{
    std::vector<int> numbers;
    for (const auto& [number, entry] : manifest())
        numbers.push_back(number);
    return numbers;
}

} // namespace platform
