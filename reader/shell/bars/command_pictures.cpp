/*
 * Finds the picture of a command through its registered bitmap and image index. For commands from
 * the reader's own resource module, two tables translate the index into icons of the theme, and
 * the results are kept in a map. For other modules, the picture is cut out of the strip of images
 * that the module contains. If nothing is found, the result is an empty picture, which
 * `CommandPictureOrInitials` replaces with letters from the command's name.
 */
#include "reader/shell/bars/command_pictures.h"

#include <map>

#include "platform/code_page.h"
#include "platform/desk/resources.h"
#include "reader/shell/commands.h"
#include "uikit/base/locale_resources.h"
#include "uikit/commands/command_manager.h"

namespace reader::shell {
namespace {

using desk::Picture;

// Names of the theme; one that begins with "=" is the characters behind that.
struct Cell {
  // Compared with the command's `nImage`. The tables have gaps, and an index that is missing there
  // has no picture.
  int32_t index;
  const char* name;
  // Drawn onto the picture, and follows the same rule for "=" as `name`. Null means no badge.
  const char* badge = nullptr;
};

constexpr char kMinus[] = "list-remove", kHits[] = "edit-find", kLink[] = "insert-link",
               kList[] = "arrow-down";

// clang-format off
constexpr Cell kMainCells[] = {
    {3, "bookmarks"}, {5, "edit-clear-all"}, {7, "insert-table"}, {9, "draw-highlight"},
    {11, "document-open-folder"}, {12, "go-down-search"}, {13, "note"}, {15, "go-up-search"}, {16, "view-form", kHits},
    {17, "view-form"}, {18, "edit-find"}, {19, "view-list-text", kHits}, {20, "zoom-in"}, {21, "view-history"},
    {22, "tool-measure"}, {24, "document-new"}, {25, "document-open"}, {26, "document-print"}, {27, "edit-cut"},
    {28, "edit-copy"}, {29, "edit-paste"}, {30, "document-save"}, {32, "format-text-code"},
    {33, "format-text-bold"}, {34, "format-text-italic"}, {35, "format-text-underline"}, {36, "draw-text"},
    {37, "edit-table-cell-merge"}, {38, "edit-table-cell-split"}, {39, "configure"}, {41, "view-list-icons", "configure"},
    {42, "format-border-set-external"}, {43, "cell_edit"}, {44, "document-export"}, {45, "document-import"},
    {46, "viewimage", kLink}, {48, "insert-image"}, {49, "tag"}, {50, "tag-delete"}, {51, "add-placemark"},
    {52, "object-group"}, {53, "object-ungroup"}, {54, "edit-table-delete-row"}, {55, "edit-table-delete-column"},
    {56, "edit-table-insert-column-right"}, {57, "edit-table-insert-row-below"}, {58, "view-visible"},
    {60, "window-duplicate"}, {61, "view-split-top-bottom"}, {63, "flag"}, {65, "remove-link"},
    {66, "view-filter", kLink}, {67, "insert-link"}, {69, "document-print-preview"}, {70, "dialog-messages"},
    {72, "collapse-all"}, {73, "view-list-tree", "arrow-down-double"}, {74, "expand-all"},
    {75, "view-list-tree", "=n"}, {76, "view-refresh"}, {77, "edit-find-replace"}, {79, "format-border-set-all"},
    {80, "table"}, {81, "configure-shortcuts"}, {82, "system-run"}, {83, "text-field"}, {84, "text-field", kMinus},
    {85, "view-list-text", "tag"}, {86, "format-text-strikethrough"}, {87, "format-justify-left"},
    {88, "format-justify-center"}, {89, "format-justify-right"}, {90, "format-justify-fill"},
    {91, "view-list-icons"}, {92, "view-split-left-right"}, {93, "format-text-blockquote"},
    {94, "view-list-tree", kHits}, {95, "view-list-tree", "list-add"}, {96, "view-table-of-contents-ltr"},
    {97, "note", kMinus}, {98, "edit-link"}, {99, "insert-endnote"}, {100, "shapes"}, {101, "text-wrap"},
    {102, "dialog-messages", "=a"}, {103, "=\xB6"}, {104, "draw-highlight", kMinus}, {105, "zoom-out"},
    {106, "view-list-details"}, {108, "vcs-merge"}, {114, "edit-select-text"},
};
// The indexes of this strip are independent of those above: 5 is "document-properties" here, but
// "edit-clear-all" in `kMainCells`.
constexpr Cell kSecondCells[] = {
    {4, "document-open-folder", kHits}, {5, "document-properties"}, {6, "view-list-tree", "view-filter"},
    {7, "view-list-details", "configure"}, {8, "go-previous"}, {9, "go-next"}, {10, "go-down-skip"},
    {11, "go-up-skip"}, {12, "view-list-tree"}, {13, "mail-attachment"}, {14, "draw-highlight", kList},
    {15, "view-list-text"}, {16, "view-pages-overview", kHits}, {17, "insert-page-break"},
    {18, "insert-horizontal-rule"}, {19, "tools-check-spelling"}, {20, "font"}, {21, "edit-find", kList},
    {22, "format-font-size-more"}, {23, "view-form", "=1"}, {24, "view-form", "=2"}, {25, "view-form", "=3"},
    {26, "view-form", "=4"}, {27, "view-form", "=5"}, {28, "view-form", "=6"}, {29, "view-form", "=7"},
    {30, "view-form", "=8"}, {31, "view-form", "=9"}, {32, "view-form", "=10"}, {33, "view-form", "=11"},
    {34, "view-form", "=12"}, {38, "draw-text", kList}, {39, "zoom-fit-best"}, {40, "zoom-original"},
    {41, "viewimage", kHits}, {42, "globe"}, {43, "dialog-scripts"}, {44, "view-list-text", "checkmark"},
    {45, "view-list-text", "vcs-merge"}, {46, "edit-undo"},
};
// clang-format on

Picture Named(std::string_view name) {
  // For example, "=10" gives a picture of the characters "10", while "font" is looked up in the
  // theme.
  return name.starts_with('=') ? Picture::FromInitials(name.substr(1)) : Picture::FromTheme(name);
}

Picture PictureOf(std::span<const Cell> cells, int32_t index) {
  const auto cell = std::ranges::find(cells, index, &Cell::index);
  if (cell == cells.end()) return {};
  const Picture picture = Named(cell->name);
  // A badge is never shown alone: if the main picture is missing, the result stays empty.
  return picture && cell->badge ? picture.WithBadge(Named(cell->badge)) : picture;
}

// Cells are square, or 16 by 15.
Picture CutCell(const Picture& strip, int32_t index) {
  const ZSIZE whole = strip.Size();
  // A strip that is 15 high has cells 16 wide, so one of 160 by 15 contains ten of them.
  const ZSIZE cell{whole.height == 15 ? 16 : whole.height, whole.height};
  // A bitmap with less than two cells is a single picture and is returned whole, whatever the
  // index. The check for 0 also protects the division below when the strip is empty.
  if (cell.width == 0 || whole.width < 2 * cell.width) return strip;
  if (index < 0 || index >= whole.width / cell.width) return {};
  const std::vector<uint32_t> all = strip.Pixels();
  std::vector<uint32_t> pixels;
  for (int32_t y = 0; y < cell.height; ++y) {
    // The pixels are stored row by row. In a strip 160 wide with cells 16 wide, row 3 of cell 2
    // begins at 3 * 160 + 2 * 16 = 512.
    std::copy_n(all.begin() + y * whole.width + index * cell.width, cell.width, std::back_inserter(pixels));
  }
  return Picture::FromPixels(cell, pixels);
}

}  // namespace

Picture StripPicture(uint32_t strip, int32_t index) {
  // Never deleted, so no pictures are destroyed while the program exits.
  static auto* made = new std::map<std::pair<uint32_t, int32_t>, Picture>;
  // The entry is created empty and filled only the first time. So an index without a picture is
  // remembered too, and isn't searched for again.
  const auto [entry, isNew] = made->try_emplace({strip, index});
  if (isNew && strip == kMainStrip) entry->second = PictureOf(kMainCells, index);
  if (isNew && strip == kSecondStrip) entry->second = PictureOf(kSecondCells, index);
  return entry->second;
}

Picture CommandPicture(uint32_t id) {
  void* module = nullptr;
  const tagZRCMDINFOA* command = uikit::CmdMgr_GetCommandInfo(id, &module);
  if (!command || !module || command->uBitmapID == 0) return {};
  // The module is checked first, because bitmap ids are only unique within a module. Another
  // module may use the number of one of the reader's strips for a bitmap of its own.
  if (module == uikit::g_hinstResource->Handle()) return StripPicture(command->uBitmapID, command->nImage);
  return CutCell(desk::Res_Picture(module, command->uBitmapID), command->nImage);
}

Picture CommandPictureOrInitials(uint32_t id) {
  if (Picture picture = CommandPicture(id)) return picture;
  std::string initials;
  // Starting with a space makes the first letter count as the beginning of a word. "Go Back" gives
  // "GB", and after three initials the loop ends. If the command has no name, the initials stay
  // empty.
  char before = ' ';
  for (const char* name = uikit::CmdMgr_GetCommandName(id); name && *name && initials.size() < 3;
       before = *name++) {
    if (before == ' ' && *name != ' ') initials += platform::ToUpper(*name);
  }
  return Picture::FromInitials(initials);
}

}  // namespace reader::shell
