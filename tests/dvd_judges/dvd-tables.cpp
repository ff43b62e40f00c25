// Checks what players rely on in a DVD-Video: that its tables agree with each other, with the place of the files on the
// disc and with what the VOBs hold.

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <map>
#include <memory>
#include <sys/wait.h>

#include <dvdread/ifo_read.h>

#include "complaints.h"
#include "disc.h"
#include "domain.h"
#include "findings.h"
#include "vobs.h"

namespace {

struct TablePointer {
    uint32_t offset; // in the first sector of the IFO
    const char* table;
};

constexpr TablePointer manager_tables[] = {{0xc4, "TT_SRPT"}, {0xc8, "VMGM_PGCI_UT"}, {0xcc, "PTL_MAIT"},
    {0xd0, "VTS_ATRT"}, {0xd4, "TXTDT_MGI"}, {0xd8, "VMGM_C_ADT"}, {0xdc, "VMGM_VOBU_ADMAP"}};
constexpr TablePointer title_set_tables[] = {{0xc8, "VTS_PTT_SRPT"}, {0xcc, "VTS_PGCI"}, {0xd0, "VTSM_PGCI_UT"},
    {0xd4, "VTS_TMAPT"}, {0xd8, "VTSM_C_ADT"}, {0xdc, "VTSM_VOBU_ADMAP"}, {0xe0, "VTS_C_ADT"},
    {0xe4, "VTS_VOBU_ADMAP"}};

uint32_t read_u32(const std::string& bytes, size_t at)
{
    uint32_t value = 0;
    for (size_t i = at; i < at + 4 && i < bytes.size(); i++)
        value = value << 8 | uint8_t(bytes[i]);
    return value;
}

std::string table_at(const std::string& ifo, size_t byte, bool is_manager)
{
    std::string name = is_manager ? "VMGI_MAT" : "VTSI_MAT";
    uint32_t nearest = 0;
    const auto look = [&](const auto& tables) {
        for (const TablePointer& pointer : tables) {
            const uint32_t sector = read_u32(ifo, pointer.offset);
            if (sector > nearest && sector <= byte / 2048) {
                nearest = sector;
                name = pointer.table;
            }
        }
    };
    is_manager ? look(manager_tables) : look(title_set_tables);
    return name;
}

class Check {
public:
    Check(const char* path, Complaints& complaints, Findings& findings)
        : path_(path), complaints_(complaints), findings_(findings)
    {
    }

    bool run();

private:
    void check_title_set(int number);
    void check_backup(const std::string& ifo_name);
    void check_place(
        const std::string& ifo_name, uint32_t ifo_last, uint32_t set_last, uint32_t menu_vobs, uint32_t title_vobs);
    void check_titles();
    void check_chapters(const ifo_handle_t& ifo, const std::string& ifo_name);
    void check_attributes(const ifo_handle_t& ifo, int number);
    void check_menu(
        const ifo_handle_t& ifo, const std::string& ifo_name, const std::string& prefix, const std::string& vob_name);
    void check_title_vobs(const ifo_handle_t& ifo, int number);

    ifo_handle_t* open_ifo(int number, const std::string& name);
    void take_complaints(const std::string& file);
    Vobs scan(const std::vector<std::string>& names);
    uint64_t sector_of(const std::string& name) const;

    const char* path_;
    Complaints& complaints_;
    Findings& findings_;
    dvd_reader_t* reader_ = nullptr;
    std::unique_ptr<Disc> disc_;
    ifo_handle_t* manager_ = nullptr;
    std::map<int, ifo_handle_t*> title_sets_;
};

void Check::take_complaints(const std::string& file)
{
    for (const std::string& line : complaints_.take())
        findings_.add_line(file + ": " + line, file + ": " + line);
}

uint64_t Check::sector_of(const std::string& name) const
{
    const DiscFile* file = disc_->find(name);
    return file ? file->sector : 0;
}

ifo_handle_t* Check::open_ifo(int number, const std::string& name)
{
    ifo_handle_t* ifo = ifoOpen(reader_, number);
    take_complaints(name);
    if (!ifo)
        findings_.add(name, "tables", "something unreadable", "an IFO");
    return ifo;
}

bool Check::run()
{
    reader_ = DVDOpen(path_);
    complaints_.take(); // when opening, the library only speaks of the machine
    if (!reader_)
        return false;
    disc_ = std::make_unique<Disc>(path_, reader_);
    if (!disc_->find("VIDEO_TS.IFO") && !disc_->find("VIDEO_TS.BUP"))
        return false;

    if (disc_->is_image())
        for (const DiscFile& file : disc_->files())
            if (file.offset + file.size > disc_->image_size())
                findings_.add(file.name, "end in the image", file.offset + file.size,
                    "at most " + std::to_string(disc_->image_size()));

    manager_ = open_ifo(0, "VIDEO_TS.IFO");
    check_backup("VIDEO_TS.IFO");
    for (int number = 1; number <= 99; number++)
        if (disc_->find(title_set_file(number, 0, "IFO")) || disc_->find(title_set_file(number, 0, "BUP")))
            title_sets_[number] = open_ifo(number, title_set_file(number, 0, "IFO"));

    if (manager_ && manager_->vmgi_mat) {
        const vmgi_mat_t& mat = *manager_->vmgi_mat;
        check_place("VIDEO_TS.IFO", mat.vmgi_last_sector, mat.vmg_last_sector, mat.vmgm_vobs, 0);
        findings_.check(
            "VIDEO_TS.IFO", "VMGI_MAT number of title sets", size_t(mat.vmg_nr_of_title_sets), title_sets_.size());
        check_menu(*manager_, "VIDEO_TS.IFO", "VMGM_", "VIDEO_TS.VOB");
        check_titles();
    }
    for (const auto& [number, ifo] : title_sets_)
        check_title_set(number);
    return true;
}

void Check::check_title_set(int number)
{
    const std::string name = title_set_file(number, 0, "IFO");
    check_backup(name);
    const ifo_handle_t* ifo = title_sets_[number];
    if (!ifo || !ifo->vtsi_mat)
        return;
    const vtsi_mat_t& mat = *ifo->vtsi_mat;
    check_place(name, mat.vtsi_last_sector, mat.vts_last_sector, mat.vtsm_vobs, mat.vtstt_vobs);
    check_attributes(*ifo, number);
    check_chapters(*ifo, name);
    check_menu(*ifo, name, "VTSM_", title_set_file(number, 0, "VOB"));
    check_title_vobs(*ifo, number);
}

std::string backup_of(std::string ifo_name)
{
    return ifo_name.replace(ifo_name.size() - 3, 3, "BUP");
}

void Check::check_backup(const std::string& ifo_name)
{
    const DiscFile* ifo = disc_->find(ifo_name);
    const DiscFile* backup = disc_->find(backup_of(ifo_name));
    if (!ifo || !backup) {
        findings_.add(ifo ? backup_of(ifo_name) : ifo_name, "file", "nothing", "there");
        return;
    }
    findings_.check(backup->name, "size", backup->size, ifo->size);
    const std::string original = Disc::read_whole(*ifo);
    const std::string copy = Disc::read_whole(*backup);
    for (size_t i = 0; i < std::min(original.size(), copy.size()); i++)
        if (original[i] != copy[i])
            findings_.add(backup->name,
                table_at(original, i, ifo_name == "VIDEO_TS.IFO") + " byte " + std::to_string(i), int(uint8_t(copy[i])),
                std::to_string(uint8_t(original[i])) + " as in the IFO");
}

// Players find the VOBs and the backup by sectors counted from the IFO, not by the file system.
void Check::check_place(
    const std::string& ifo_name, uint32_t ifo_last, uint32_t set_last, uint32_t menu_vobs, uint32_t title_vobs)
{
    const bool is_manager = ifo_name == "VIDEO_TS.IFO";
    const std::string mat = is_manager ? "VMGI_MAT " : "VTSI_MAT ";
    const DiscFile* ifo = disc_->find(ifo_name);
    const DiscFile* backup = disc_->find(backup_of(ifo_name));
    if (!ifo)
        return;
    findings_.check(ifo_name, mat + "last sector of the IFO", uint64_t(ifo_last), ifo->sectors() - 1);
    if (backup) {
        findings_.check(ifo_name, mat + "last sector of the set", uint64_t(set_last),
            backup->sector + backup->sectors() - 1 - ifo->sector);
        findings_.check(
            ifo_name, mat + "place of the BUP", uint64_t(set_last) - ifo_last, backup->sector - ifo->sector);
    }

    const std::string stem = ifo_name.substr(0, ifo_name.size() - 3);
    const DiscFile* menu = disc_->find(stem + "VOB");
    const bool has_menu = menu && menu->size;
    if (has_menu || menu_vobs != ifo->sectors()) // the place of menus without pictures does not matter
        findings_.check(ifo_name, mat + "start sector of the menu VOBs", uint64_t(menu_vobs),
            has_menu ? menu->sector - ifo->sector : 0);
    if (is_manager)
        return;
    const int number = std::atoi(ifo_name.c_str() + 4);
    const DiscFile* before = disc_->find(title_set_file(number, 1, "VOB"));
    findings_.check(ifo_name, mat + "start sector of the title VOBs", uint64_t(title_vobs),
        before && before->size ? before->sector - ifo->sector : 0);
    for (int part = 2; part <= 9 && before; part++) {
        const DiscFile* next = disc_->find(title_set_file(number, part, "VOB"));
        if (next)
            findings_.check(next->name, "place on the disc", next->sector, before->sector + before->sectors());
        before = next;
    }
}

void Check::check_titles()
{
    if (!manager_->tt_srpt)
        return;
    std::map<std::pair<int, int>, int> seen;
    for (int i = 0; i < manager_->tt_srpt->nr_of_srpts; i++) {
        const title_info_t& title = manager_->tt_srpt->title[i];
        const std::string who = "TT_SRPT title " + std::to_string(i + 1) + " ";
        const auto found = title_sets_.find(title.title_set_nr);
        if (found == title_sets_.end()) {
            findings_.add("VIDEO_TS.IFO", who + "title set", int(title.title_set_nr),
                "one of " + std::to_string(title_sets_.size()));
            continue;
        }
        const uint64_t place = sector_of(title_set_file(title.title_set_nr, 0, "IFO")) - sector_of("VIDEO_TS.IFO");
        findings_.check("VIDEO_TS.IFO", who + "start sector of its title set", uint64_t(title.title_set_sector), place);
        const vts_ptt_srpt_t* chapters = found->second ? found->second->vts_ptt_srpt : nullptr;
        if (!chapters)
            continue;
        if (title.vts_ttn < 1 || title.vts_ttn > chapters->nr_of_srpts)
            findings_.add("VIDEO_TS.IFO", who + "number in its title set", int(title.vts_ttn),
                "from 1 to " + std::to_string(chapters->nr_of_srpts));
        else
            findings_.check("VIDEO_TS.IFO", who + "number of chapters", int(title.nr_of_ptts),
                int(chapters->title[title.vts_ttn - 1].nr_of_ptts));
        if (const int before = seen[{title.title_set_nr, title.vts_ttn}])
            findings_.add("VIDEO_TS.IFO", who + "number in its title set", int(title.vts_ttn),
                "another than that of title " + std::to_string(before));
        seen[{title.title_set_nr, title.vts_ttn}] = i + 1;
    }
    for (const auto& [number, ifo] : title_sets_)
        for (int title = 1; ifo && ifo->vts_ptt_srpt && title <= ifo->vts_ptt_srpt->nr_of_srpts; title++)
            if (!seen.count({number, title}))
                findings_.add("VIDEO_TS.IFO",
                    "TT_SRPT title " + std::to_string(title) + " of title set " + std::to_string(number), "nothing",
                    "listed");
}

void Check::check_chapters(const ifo_handle_t& ifo, const std::string& ifo_name)
{
    if (!ifo.vts_ptt_srpt || !ifo.vts_pgcit)
        return;
    for (int title = 0; title < ifo.vts_ptt_srpt->nr_of_srpts; title++) {
        const ttu_t& chapters = ifo.vts_ptt_srpt->title[title];
        for (int i = 0; i < chapters.nr_of_ptts; i++) {
            const auto [chain, program] = chapters.ptt[i];
            const std::string who =
                "VTS_PTT_SRPT title " + std::to_string(title + 1) + " chapter " + std::to_string(i + 1) + " ";
            if (chain < 1 || chain > ifo.vts_pgcit->nr_of_pgci_srp) {
                findings_.add(ifo_name, who + "program chain", int(chain),
                    "from 1 to " + std::to_string(ifo.vts_pgcit->nr_of_pgci_srp));
                continue;
            }
            const pgci_srp_t& entry = ifo.vts_pgcit->pgci_srp[chain - 1];
            const int programs = entry.pgc ? entry.pgc->nr_of_programs : 0;
            const int before = i > 0 && chapters.ptt[i - 1].pgcn == chain ? chapters.ptt[i - 1].pgn : 0;
            if (program < 1 || program > programs)
                findings_.add(ifo_name, who + "program", int(program), "from 1 to " + std::to_string(programs));
            else if (program <= before)
                findings_.add(ifo_name, who + "program", int(program),
                    "after program " + std::to_string(before) + " of the chapter before");
            if (i == 0)
                findings_.check(ifo_name, "VTS_PGCI program chain " + std::to_string(chain) + " entry",
                    int(entry.entry_id), 0x80 | (title + 1));
        }
    }
}

std::string hex(const void* data, size_t size)
{
    std::string out;
    for (size_t i = 0; i < size; i++) {
        char byte[4];
        std::snprintf(byte, sizeof byte, "%02x", static_cast<const uint8_t*>(data)[i]);
        out += byte;
    }
    return out;
}

// The disc's own table repeats the attributes of each title set.
void Check::check_attributes(const ifo_handle_t& ifo, int number)
{
    if (!manager_ || !manager_->vts_atrt || number > manager_->vts_atrt->nr_of_vtss)
        return;
    const vts_attributes_t& copy = manager_->vts_atrt->vts[number - 1];
    const vtsi_mat_t& mat = *ifo.vtsi_mat;
    const std::string who = "VTS_ATRT title set " + std::to_string(number) + " ";
    const auto compare = [&](const char* field, const auto& says, const auto& right) {
        findings_.check("VIDEO_TS.IFO", who + field, hex(&says, sizeof says), hex(&right, sizeof right));
    };
    compare("menu video", copy.vtsm_vobs_attr, mat.vtsm_video_attr);
    compare("number of menu audio streams", copy.nr_of_vtsm_audio_streams, mat.nr_of_vtsm_audio_streams);
    compare("number of menu sub-picture streams", copy.nr_of_vtsm_subp_streams, mat.nr_of_vtsm_subp_streams);
    compare("title video", copy.vtstt_vobs_video_attr, mat.vts_video_attr);
    compare("number of audio streams", copy.nr_of_vtstt_audio_streams, mat.nr_of_vts_audio_streams);
    compare("audio", copy.vtstt_audio_attr, mat.vts_audio_attr);
    compare("number of sub-picture streams", copy.nr_of_vtstt_subp_streams, mat.nr_of_vts_subp_streams);
    compare("sub-pictures", copy.vtstt_subp_attr, mat.vts_subp_attr);
}

Vobs Check::scan(const std::vector<std::string>& names)
{
    std::vector<const DiscFile*> files;
    for (const std::string& name : names)
        if (const DiscFile* file = disc_->find(name))
            files.push_back(file);
    Vobs vobs(files);
    vobs.scan([&](const std::string& file, uint32_t sector, const std::string& field, const std::string& says,
                  const std::string& right) {
        findings_.add(file, "sector " + std::to_string(sector) + " " + field, says, right);
    });
    take_complaints(names.front());
    return vobs;
}

void Check::check_menu(
    const ifo_handle_t& ifo, const std::string& ifo_name, const std::string& prefix, const std::string& vob_name)
{
    Vobs vobs = scan({vob_name});
    Domain domain(vobs, findings_);
    domain.ifo = ifo_name;
    domain.prefix = prefix;
    domain.cell_addresses = ifo.menu_c_adt;
    domain.unit_addresses = ifo.menu_vobu_admap;
    const bool is_manager = ifo.vmgi_mat;
    domain.video = is_manager ? ifo.vmgi_mat->vmgm_video_attr : ifo.vtsi_mat->vtsm_video_attr;
    if (is_manager ? ifo.vmgi_mat->nr_of_vmgm_audio_streams : ifo.vtsi_mat->nr_of_vtsm_audio_streams)
        domain.audio.push_back(is_manager ? ifo.vmgi_mat->vmgm_audio_attr : ifo.vtsi_mat->vtsm_audio_attr);
    domain.sub_pictures = is_manager ? ifo.vmgi_mat->nr_of_vmgm_subp_streams : ifo.vtsi_mat->nr_of_vtsm_subp_streams;
    for (int unit = 0; ifo.pgci_ut && unit < ifo.pgci_ut->nr_of_lus; unit++) {
        const pgci_lu_t& language = ifo.pgci_ut->lu[unit];
        const std::string code = {char(language.lang_code >> 8), char(language.lang_code & 0xff)};
        for (int i = 0; language.pgcit && i < language.pgcit->nr_of_pgci_srp; i++)
            if (const pgc_t* pgc = language.pgcit->pgci_srp[i].pgc)
                domain.chains.push_back({prefix + "PGCI_UT " + code + " program chain " + std::to_string(i + 1), pgc,
                    language.pgcit->nr_of_pgci_srp});
    }
    domain.check();
}

void Check::check_title_vobs(const ifo_handle_t& ifo, int number)
{
    std::vector<std::string> names;
    for (int part = 1; part <= 9; part++)
        names.push_back(title_set_file(number, part, "VOB"));
    Vobs vobs = scan(names);
    Domain domain(vobs, findings_);
    domain.ifo = title_set_file(number, 0, "IFO");
    domain.prefix = "VTS_";
    domain.cell_addresses = ifo.vts_c_adt;
    domain.unit_addresses = ifo.vts_vobu_admap;
    const vtsi_mat_t& mat = *ifo.vtsi_mat;
    domain.video = mat.vts_video_attr;
    domain.audio.assign(mat.vts_audio_attr, mat.vts_audio_attr + std::min<int>(mat.nr_of_vts_audio_streams, 8));
    domain.sub_pictures = mat.nr_of_vts_subp_streams;
    for (int i = 0; ifo.vts_pgcit && i < ifo.vts_pgcit->nr_of_pgci_srp; i++)
        if (const pgc_t* pgc = ifo.vts_pgcit->pgci_srp[i].pgc)
            domain.chains.push_back(
                {"VTS_PGCI program chain " + std::to_string(i + 1), pgc, ifo.vts_pgcit->nr_of_pgci_srp});
    domain.check();
    domain.check_time_maps(ifo.vts_tmapt);
}

} // namespace

int main(int argc, char** argv)
{
    size_t most_alike = 5;
    const char* disc = nullptr;
    for (int i = 1; i < argc; i++) {
        if (!std::strcmp(argv[i], "--all"))
            most_alike = SIZE_MAX;
        else
            disc = argv[i];
    }
    if (!disc || disc[0] == '-') {
        std::fprintf(stderr, "usage: dvd-tables [--all] FOLDER-OR-ISO\n");
        return 2;
    }

    // The library may give up on a broken table and end the process: that is a finding too.
    Complaints complaints;
    const pid_t child = fork();
    if (child == 0) {
        Findings findings(complaints.report(), most_alike);
        if (!Check(disc, complaints, findings).run()) {
            std::fprintf(complaints.report(), "%s: can't be opened as a DVD-Video\n", disc);
            std::exit(2);
        }
        std::exit(findings.summarise() ? 1 : 0);
    }
    int status = 0;
    waitpid(child, &status, 0);
    if (WIFEXITED(status))
        return WEXITSTATUS(status);
    const std::vector<std::string> lines = complaints.take();
    std::fprintf(complaints.report(), "%s: reading the tables ended with signal %d: %s\n", disc, WTERMSIG(status),
        lines.empty() ? "" : lines.back().c_str());
    return 1;
}
