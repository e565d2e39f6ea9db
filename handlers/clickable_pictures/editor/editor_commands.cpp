/*
 * Maps command IDs to tools, link types and stacking positions, and derives from these whether a
 * button is enabled or checked. The lookups return nullopt for commands that aren't theirs, so
 * `Hgx_UpdateCommandUI` can try them in turn.
 */
#include "handlers/clickable_pictures/editor/editor_commands.h"

namespace handlers::hgx {
namespace {

using common::LinkType;

struct LinkCommands {
  LinkType type;
  uint32_t style, edit;
};

// Links to other infobases have no row, because `GetDialogLinkType` maps them to the jump and
// query types.
constexpr LinkCommands kLinkCommands[] = {
    {LinkType::kJump, kCmdJumpStyle, kCmdEditJump},
    {LinkType::kNamedPopup, kCmdNamedPopupStyle, kCmdEditNamedPopup},
    {LinkType::kQuery, kCmdQueryStyle, kCmdEditQuery},
    {LinkType::kData, kCmdDataStyle, kCmdEditData},
    {LinkType::kProgram, kCmdProgramStyle, kCmdEditProgram},
    {LinkType::kObject, kCmdObjectStyle, kCmdEditObject},
    {LinkType::kWeb, kCmdWebStyle, kCmdEditWeb},
    {LinkType::kCommand, kCmdCommandStyle, kCmdEditCommand},
};

std::optional<LinkType> GetType(uint32_t command, uint32_t LinkCommands::*which) {
  // `which` selects the column to search, so one table serves both directions of use.
  const LinkCommands* found = std::ranges::find(kLinkCommands, command, which);
  return found == std::end(kLinkCommands) ? std::nullopt : std::optional(found->type);
}

}  // namespace

std::optional<uint8_t> GetTool(uint32_t command) {
  if (command == kCmdSelect) return kSelectTool;
  // Relies on the three shape commands being consecutive and in the order of the shape values:
  // `kCmdEllipse` gives `HGX_RECTANGLE + 2`.
  if (command < kCmdRectangle || command > kCmdEllipse) return std::nullopt;
  return HGX_RECTANGLE + (command - kCmdRectangle);
}

std::optional<LinkType> GetNewLinkType(uint32_t command) {
  return GetType(command, &LinkCommands::style);
}

std::optional<LinkType> GetEditedLinkType(uint32_t command) {
  return GetType(command, &LinkCommands::edit);
}

std::optional<size_t> GetReorderedIndex(const AreaModel& model, uint32_t command) {
  const size_t place = model.SelectedIndex().value_or(0), last = model.GetLinks().size() - 1;
  if (command == kCmdBringToFront) return 0;
  if (command == kCmdSendToBack) return last;
  // At either end the position stays the same. With three areas and place 2, bringing forward
  // gives 1, and sending backward gives 2 again.
  if (command == kCmdBringForward) return place - (place > 0);
  if (command == kCmdSendBackward) return place + (place < last);
  return std::nullopt;
}

CommandState Hgx_UpdateCommandUI(const AreaModel& model, uint32_t command) {
  const bool hasSelection = model.SelectedIndex().has_value();
  if (command == kCmdSave) return {model.IsModified()};
  if (command == kCmdDelete) return {hasSelection};
  // A command that wouldn't move the area is disabled.
  if (const auto place = GetReorderedIndex(model, command))
    return {hasSelection && place != model.SelectedIndex()};
  // This tests whether there is a value, so `kSelectTool`, which is 0, counts as a tool too.
  if (const auto tool = GetTool(command)) return {true, tool == model.Tool()};
  if (const auto style = GetNewLinkType(command)) return {true, style == model.LinkStyle()};
  if (const auto type = GetEditedLinkType(command))
    return {hasSelection, hasSelection && type == GetDialogLinkType(model.SelectedLink().Type())};
  // Other commands, such as help, are enabled and have no check mark.
  return {};
}

}  // namespace handlers::hgx
