// The files of a DVD-Video, in a folder or in an image with a UDF file system.
#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include <dvdread/dvd_reader.h>

struct DiscFile {
    std::string name;
    uint64_t size = 0;   // in bytes
    uint64_t sector = 0; // where it begins; in a folder: where it would, were the files written in order
    uint64_t offset = 0; // where its bytes begin in the file that holds them
    int descriptor = -1;

    uint64_t sectors() const { return (size + 2047) / 2048; }
};

class Disc {
public:
    Disc(const char* path, dvd_reader_t* reader);
    ~Disc();

    const DiscFile* find(const std::string& name) const;
    static size_t read(const DiscFile& file, uint64_t at, void* to, size_t size);
    static std::string read_whole(const DiscFile& file);

    bool is_image() const { return image_ >= 0; }
    uint64_t image_size() const { return image_size_; }
    const std::vector<DiscFile>& files() const { return files_; }

private:
    int image_ = -1;
    uint64_t image_size_ = 0;
    std::vector<DiscFile> files_;
};

std::string title_set_file(int title_set, int part, const char* extension);
