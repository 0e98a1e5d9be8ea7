#include "flash/multiboot/vpd.h"

#include "base/cli_status.h"
#include "base/converged.h"
#include "base/patience.h"
#include "base/text.h"
#include "base/vpd.h"

namespace flash::multiboot {

using base::format;
using base::UpdateVpdField;

namespace {

int g_VpdUpdateRetCode = 0;

// The port whose VPD a region holds; 0: the region is the whole adapter's.
int port_of(u32 region) {
    constexpr std::pair<u32, int> kPorts[] = {{kRegionVpd0, 1},    {kRegionNicVpd0, 1}, {kRegionVpd1, 2},
                                              {kRegionNicVpd1, 2}, {kRegionVpd2, 3},    {kRegionVpd3, 4}};
    for (const auto& [code, port] : kPorts)
        if (code == region) return port;
    return 0;
}

// Converged adapters since R7V need the adapter's own VPD. All others have one for each port, and leave those
// of ports that a board lacks blank.
bool is_needed(const Run& run, u32 region) {
    if (!run.layout.size_of(region)) return false;
    const ConvergedFunction function = converged_function(run.adapter.device);
    const bool has_own = function.family != Family::None && function.family != Family::Kallor &&
                         function.protocol != Protocol::Fc;
    const int port = port_of(region);
    return port == 0 ? has_own : !has_own && std::ranges::count(run.adapter.ports, port) > 0;
}

int check_image(base::Bytes image) {
    if (base::IsBlankVpd(image)) return kVpdBlank;
    if (!base::has_vpd_tags(image)) return kVpdCorrupted;
    if (const auto sum = base::vpd_sum(image)) return *sum == 0 ? 0 : kVpdChecksumIncorrect;
    // Some boards have no checksum. A write that was cut has lost it with all that follows; the tags' values
    // can stand in texts, too.
    const u64 end = base::read_only_section(image).end;
    return end < image.size() && image[end] != 0xFF ? 0 : kVpdCorrupted;
}

// The adapter may still be busy with the reset after its last region.
int read_image(const Run& run, const char* name, u32 region, int attempts, std::vector<u8>& image) {
    constexpr int kSecondsBetween = 5;
    const FcFlash& flash = run.adapter.flash;
    image.assign(run.layout.size_of(region).value_or(0), 0);
    for (int attempt = 1; attempt <= attempts; ++attempt) {
        const u32 status = flash.read(region, image);
        if (status == SDM_OK) return check_image(image);
        trace("%s: attempt %d to read the VPD failed (0x%x - %s)", name, attempt, status,
              flash.text_of(status));
        pause(kSecondsBetween);
    }
    return kFlashRegionReadFailed;
}

// A write that failed may have erased the region, and with it the serial number of the board: it is repeated,
// and then the old image is put back, unless that was damaged.
int write_image(Run& run, const char* name, u32 region, base::Bytes old, base::Bytes image) {
    const base::OneWait together;
    const FcFlash& flash = run.adapter.flash;
    u32 status = SDM_OK;
    for (int attempt = 1; attempt <= 2; ++attempt) {
        trace("%s: Updating VPD region 0x%x of HBA instance %u", name, region, run.adapter.instance);
        status = flash.write(RomWriter::Ex2, region, image, run.no_reset);
        if (status == SDM_OK) break;
        trace("%s: Unable to flash VPD (0x%X - %s).\n", name, status, flash.text_of(status));
    }
    flash.settle(status, RomWriter::Ex2, region, check_image(old) == 0 ? old : image, image);
    std::vector<u8> left;
    run.has_lost_vpd |=
        status != SDM_OK && read_image(run, name, region, 1, left) != 0 && !std::ranges::equal(left, old);
    return static_cast<int>(status);
}

constexpr char kPlainVersion[] = "%02d%02d%02d";

std::string image_version(const MultibootVersions& versions, const char* pattern) {
    return format(pattern, versions.NewMultibootVersionMajor, versions.NewMultibootVersionMinor,
                  versions.NewMultibootVersionSubMinor);
}

// The version of the whole image stands under one of two keywords.
int put_image_version(const char* name, base::MutableBytes image, const MultibootVersions& versions) {
    const std::string text = image_version(versions, kPlainVersion);
    const int status = UpdateVpdField(image, "RM", text);
    if (status == 0) return 0;
    trace("%s: RM not updated (%d), trying V9", name, status);
    return UpdateVpdField(image, "V9", text);
}

// ---- Kallor ----

struct Pair {
    const char *name, *region_step, *kind;  // in the log
    u32 first, second;
    bool has_boot_versions;
};
constexpr Pair kFcPair = {
    "UpdateAndRestoreFCVpds", "UpdateFCVpdRegion", "FC", kRegionVpd0, kRegionVpd1, true};
constexpr Pair kNicPair = {
    "UpdateAndRestoreNicVpds", "UpdateNicVpdRegion", "NIC", kRegionNicVpd0, kRegionNicVpd1, false};

int put_boot_versions(base::MutableBytes image, const MultibootVersions& v) {
    const std::pair<const char*, std::string> texts[] = {
        {"V1", format("%02d.%02d", v.NewEFIVersionMajor, v.NewEFIVersionMinor)},
        {"V3", format(v.NewRiscFwVersionMajor > 99 ? "%03d.%03d.%03d" : "%02d.%02d.%02d",
                      v.NewRiscFwVersionMajor, v.NewRiscFwVersionMinor, v.NewRiscFwVersionSubMinor)},
        {"V4", format("%02d.%02d", v.NewBiosVersionMajor, v.NewBiosVersionMinor)},
        {"V5", format("%02d.%02d", v.NewFCodeVersionMajor, v.NewFCodeVersionMinor)},
    };
    for (const auto& [keyword, text] : texts) {
        const int status = UpdateVpdField(image, keyword, text);
        if (status != 0) trace("UpdateFCVpdRegion: %s not updated (%d)", keyword, status);
        if (status != 0 && status != kVpdKeywordNotFound) return status;
    }
    return 0;
}

// A region that the adapter lacks is a blank one.
int read_copy(const Run& run, const Pair& pair, u32 region, std::vector<u8>& image) {
    constexpr int kAttempts = 2;
    return run.layout.size_of(region) ? read_image(run, pair.region_step, region, kAttempts, image)
                                      : kVpdBlank;
}

int renew_copy(Run& run, const Pair& pair, u32 region, bool sum_counts, std::vector<u8>& image) {
    int status = read_copy(run, pair, region, image);
    if (status == kVpdChecksumIncorrect) status = sum_counts ? kVpdCorrupted : 0;
    const std::vector<u8> old = image;
    if (status == 0 && pair.has_boot_versions) status = put_boot_versions(image, run.image.versions());
    if (status == 0) status = put_image_version(pair.region_step, image, run.image.versions());
    return status ? status : write_image(run, pair.region_step, region, old, image);
}

bool restore_copy(Run& run, const Pair& pair, u32 region, base::Bytes damaged, std::vector<u8> image) {
    const auto size = run.layout.size_of(region);
    if (!size) return false;
    image.resize(*size, 0xFF);
    return write_image(run, pair.name, region, damaged, image) == 0;
}

int renew_pair(Run& run, const Pair& pair) {
    std::vector<u8> first, second;
    auto is_lost = [](int status) { return status == kVpdBlank || status == kVpdCorrupted; };
    // One with a wrong sum gives way to a whole one. Where none is whole, each is renewed.
    const bool sum_counts =
        read_copy(run, pair, pair.first, first) == 0 || read_copy(run, pair, pair.second, second) == 0;
    int status = renew_copy(run, pair, pair.first, sum_counts, first);
    if (status == 0) {
        status = renew_copy(run, pair, pair.second, sum_counts, second);
        const bool has_one_port = status == kVpdBlank && !is_needed(run, pair.second);
        if (has_one_port)
            trace("%s: %s VPD 1 is blank and will not be updated.  This is a single port CNA!", pair.name,
                  pair.kind);
        if (has_one_port || (is_lost(status) && restore_copy(run, pair, pair.second, second, first)))
            status = 0;
    } else if (is_lost(status)) {
        if (renew_copy(run, pair, pair.second, sum_counts, second) == 0 &&
            restore_copy(run, pair, pair.first, first, second))
            status = 0;
        else
            trace("%s: %s VPD 0 was not restored", pair.name, pair.kind);
    }
    trace("%s: return %d", pair.name, status);
    return status;
}

// ---- The later families ----

int read_checked(Run& run, const char* name, u32 region, std::vector<u8>& image) {
    constexpr int kAttempts = 18;
    const int status = read_image(run, name, region, kAttempts, image);
    run.lacks_vpd |= status == kVpdBlank && is_needed(run, region);
    return status == kVpdChecksumIncorrect ? 0 : status;  // the update puts it right
}

// A board without the other keyword may do without a checksum, too.
int put_only_image_version(const char* name, base::MutableBytes image, const MultibootVersions& versions) {
    const int status = put_image_version(name, image, versions);
    if (status != kVpdKeywordNotFound) return status;
    return UpdateVpdField(image, "RM", image_version(versions, kPlainVersion), base::VpdChecksum::IfThere);
}

int UpdateR7VVpdRegion(Run& run, u32 region) {
    constexpr char kName[] = "UpdateR7VVpdRegion";
    auto failed = [](int status) { return status != 0 && status != kVpdKeywordNotFound; };
    const MultibootVersions& versions = run.image.versions();
    std::vector<u8> image;
    if (int status = read_checked(run, kName, region, image)) return status;
    const std::vector<u8> old = image;
    if (int status = put_only_image_version(kName, image, versions); failed(status)) return status;
    if (failed(UpdateVpdField(image, "VV", image_version(versions, "FFV%02d.%02d.%02d"))))
        return kVpdKeywordUpdateFailed;
    return write_image(run, kName, region, old, image);
}

int logged(const char* name, int status) {
    trace("%s: %s (%d)", name,
          status == 0               ? "VPD updated successfully"
          : status == kVpdCorrupted ? "VPD is corrupted"
          : status == kVpdBlank     ? "VPD is blank"
                                    : "Unable to update VPD",
          status);
    return status;
}

}  // namespace

int UpdateAndRestoreFCVpds(Run& run) { return renew_pair(run, kFcPair); }
int UpdateAndRestoreNicVpds(Run& run) { return renew_pair(run, kNicPair); }

int CheckForValidVpdRegion(Run& run, u32 region) {
    std::vector<u8> image;
    const int status = read_checked(run, "CheckForValidVpdRegion", region, image);
    trace("CheckForValidVpdRegion: region 0x%x, return %d", region, status);
    return status;
}

int UpdateAndRestoreR7VVPD(Run& run) {
    return logged("UpdateAndRestoreR7VVPD", UpdateR7VVpdRegion(run, kRegionAdapterVpd));
}

int UpdateAndRestoreOrvellFcVPD(Run& run, u32 region) {
    const int status = logged("UpdateAndRestoreOrvellFcVPD", UpdateR7VVpdRegion(run, region));
    return status == kVpdBlank ? 0 : status;
}

int tell_vpd_result(const Run& run, int status) {
    run.progress.line(status == 0 ? "Success" : "Unsuccessful");
    return status == 0 ? 0 : kVpdUpdateFailed;
}

void UpdateVpdRetCode(int status) { g_VpdUpdateRetCode = status; }
int last_vpd_status() { return g_VpdUpdateRetCode; }

}  // namespace flash::multiboot
