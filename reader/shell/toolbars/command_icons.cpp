/*
 * Finds a command's picture by trying its sources in order. A picture named by the command manager
 * comes from the theme or from initials, and is cached. Otherwise it is cut from a bitmap strip in
 * the command's module. Buttons fall back on initials taken from the command's name.
 */
#include "reader/shell/toolbars/command_icons.h"

#include <map>

#include "platform/code_page.h"
#include "platform/desk/resources.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {
namespace {

using desk::Picture;

Picture LoadPicture(std::string_view name) {
  return name.starts_with('=') ? Picture::FromInitials(name.substr(1)) : Picture::FromTheme(name);
}

// Creates the command's picture on the first call, and returns the same picture on later calls.
Picture GetOwnPicture(const uikit::CommandPicture& command) {
  // The key includes the badge, so the same name with another badge gets its own entry.
  static auto* cache = new std::map<std::pair<std::string, std::string>, Picture>;
  const std::string badge = command.badge ? command.badge : "";
  const auto [entry, isNew] = cache->try_emplace({command.name, badge});
  if (isNew) entry->second = LoadPicture(command.name);
  if (isNew && !badge.empty()) entry->second = entry->second.WithBadge(LoadPicture(badge));
  return entry->second;
}

// Returns one picture from a strip of pictures that all have the same size. They are either square or 16 by
// 15 pixels.
Picture CutPicture(const Picture& strip, int32_t index) {
  const ZSIZE whole = strip.Size();
  // A strip of 48 by 15 has three cells of 16 by 15.
  const ZSIZE cell{whole.height == 15 ? 16 : whole.height, whole.height};
  // A picture too narrow for two cells is returned whole, whatever the index. The check for zero
  // also protects the division below.
  if (cell.width == 0 || whole.width < 2 * cell.width) return strip;
  if (index < 0 || index >= whole.width / cell.width) return {};
  const std::vector<uint32_t> all = strip.Pixels();
  std::vector<uint32_t> pixels;
  for (int32_t y = 0; y < cell.height; ++y) {
    std::copy_n(all.begin() + y * whole.width + index * cell.width, cell.width, std::back_inserter(pixels));
  }
  return Picture::FromPixels(cell, pixels);
}

}  // namespace

Picture GetCommandPicture(uint32_t id) {
  if (const uikit::CommandPicture own = uikit::CmdMgr_GetPicture(id); own.name) return GetOwnPicture(own);
  void* module = nullptr;
  const tagZRCMDINFOA* command = uikit::CmdMgr_GetCommandInfo(id, &module);
  if (!command || !module || command->uBitmapID == 0) return {};
  return CutPicture(desk::Res_Picture(module, command->uBitmapID), command->nImage);
}

Picture GetButtonPicture(uint32_t id) {
  if (Picture picture = GetCommandPicture(id)) return picture;
  std::string initials;
  char before = ' ';
  // `before` starts as a space so that the first letter counts. "Go to next hit" gives "GTN", and
  // a null name gives no initials.
  for (const char* name = uikit::CmdMgr_GetCommandName(id); name && *name && initials.size() < 3;
       before = *name++) {
    if (before == ' ' && *name != ' ') initials += platform::ToUpper(*name);
  }
  return Picture::FromInitials(initials);
}

}  // namespace reader::shell
