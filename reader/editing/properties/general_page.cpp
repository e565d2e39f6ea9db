// The page of the infobase properties dialog that displays information from the file system, such as the size
// of the file.
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QLocale>

#include "platform/desk/desktop.h"
#include "platform/path.h"
#include "reader/editing/properties/infobase_property_pages.h"
#include "reader/editing/properties/properties.enu.h"
#include "reader/shell/resources/frame.enu.h"
#include "reader/view/links/strings.enu.h"
#include "uikit/dialog/wait_cursor_and_drag_outline.h"
#include "uikit/error/current_error.h"

namespace reader {
namespace {

using namespace desk;

// Uses the largest unit that the size exceeds, so the units must be in descending order. 1536
// bytes become 1.5 kilobytes, followed by the exact number, but exactly 1024 bytes are still
// displayed as bytes. Above 4294967295 bytes, only the exact number appears in a text of its own.
std::string FormatSize(uint64_t size) {
  constexpr std::pair<uint64_t, uint32_t> kUnits[] = {
      {1 << 30, msg::kGigabytes}, {1 << 20, msg::kMegabytes}, {1 << 10, msg::kKilobytes}};
  const std::string bytes = uikit::GetIntegerFormat(static_cast<int64_t>(size));
  if (size > UINT32_MAX) return uikit::FormatResourceString(msg::kMoreThanFourGigabytes, {bytes});
  for (const auto& [unit, text] : kUnits) {
    if (size <= unit) continue;
    const std::string scaled = QLocale::system()
                                   .toString(static_cast<double>(size) / static_cast<double>(unit), 'f', 1)
                                   .toStdString();
    return uikit::FormatResourceString(msg::kSizeAndBytes,
                                       {uikit::FormatResourceString(text, {scaled}), bytes});
  }
  return uikit::FormatResourceString(msg::kBytes, {bytes});
}

std::string FormatDate(const statx_timestamp& time) {
  return Desk_FormatLongDate(time.tv_sec) + " " + Desk_FormatTime(time.tv_sec);
}

class CTavGeneralPage : public CTavPage {
 public:
  explicit CTavGeneralPage(tagTAV* infobase) : CTavPage(153, infobase) {}

 private:
  enum {
    kFolder = 100,
    kSize = 133,
    kCreated = 135,
    kModified,
    kAccessed,
    kType = 139,
    kReadOnly = 197,
    kHidden = 199
  };

  void OnInitDialog() override {
    ShowIconAndName();
    const std::string path = GetPath();
    char master[TAV_PATH_SIZE] = "";
    Tav_GetMasterUILA(infobase_, master);
    // Only a shadow file has a master, so an empty locator means an ordinary infobase.
    Dlg_SetText(Window(), kType, GetString(*master ? msg::kShadowFileType : msg::kInfobase));
    Dlg_SetText(Window(), kFolder, platform::GetDir(path));
    struct statx file {};
    // If the file can't be examined, the fields below keep the content that they have in the
    // dialog resource.
    if (statx(AT_FDCWD, path.c_str(), 0, STATX_BASIC_STATS | STATX_BTIME, &file) != 0) return;
    Dlg_SetText(Window(), kSize, FormatSize(file.stx_size));
    // Not every file system records when a file was created. The mask tells whether the kernel has
    // filled in this time.
    Dlg_SetText(Window(), kCreated,
                file.stx_mask & STATX_BTIME ? FormatDate(file.stx_btime) : GetString(msg::kUnknown));
    Dlg_SetText(Window(), kModified, FormatDate(file.stx_mtime));
    Dlg_SetText(Window(), kAccessed, Desk_FormatLongDate(file.stx_atime.tv_sec));
    // access() checks whether this user can write to the file, which also covers the owner, the
    // group and file systems that are mounted read-only. The permission bits alone wouldn't show
    // this.
    Dlg_SetChecked(Window(), kReadOnly, access(path.c_str(), W_OK) != 0);
    // On Linux, a file is hidden if its name starts with a dot.
    Dlg_SetChecked(Window(), kHidden, platform::GetFileName(path).starts_with('.'));
  }
};

}  // namespace

// The page keeps the pointer to the infobase without owning it, so the infobase must stay open as
// long as the page exists.
std::unique_ptr<uikit::CZRPage> MakeGeneralPage(tagTAV* infobase) {
  return std::make_unique<CTavGeneralPage>(infobase);
}

}  // namespace reader
