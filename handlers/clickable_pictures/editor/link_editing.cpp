/*
 * Turns a chosen link type into a finished link. AskForLink resolves the link's target and passes
 * it as LinkData to Ask, which picks the dialog by type. The helpers edit this LinkData in place
 * and return false if the user cancels or something fails. Only after a successful dialog does
 * AskForLink put the data into its own copy of the link, so the caller's link never holds a
 * half-edited target.
 */
#include "handlers/clickable_pictures/editor/link_editing.h"

#include "controls/queries.h"
#include "dialogs/links/link_target_dialogs.h"
#include "dialogs/links/linked_infobase_lookup.h"
#include "dialogs/objects/object_manager_dialog.h"
#include "handlers/clickable_pictures/editor/editor.enu.h"
#include "handlers/clickable_pictures/editor/editor_commands.h"
#include "handlers/clickable_pictures/editor/editor_strings.h"
#include "handlers/clickable_pictures/editor/linkable_reader_commands.h"
#include "platform/desk/common_dialogs.h"
#include "query/conversion/query_plugin_prefix.h"

namespace handlers::hgx {
namespace {

using common::LinkData;
using common::LinkType;

// The first is the space for text beyond the old query. The second is the least buffer size that
// the dialog for command lines is given.
constexpr size_t kRoomForQuery = 2048, kRoomForCommandLine = 1024;
// Stored if the target's name can't be found. The link is kept in this case and not rejected.
constexpr char kUnreadableName[] = "BOGUS";

bool AskForJump(ZWND owner, tagTAV* infobase, LinkData* data) {
  dialogs::JumpTarget target{data->id, data->name, data->infobaseId, data->locator};
  if (!dialogs::JumpLinkDialog(owner, infobase, nullptr, &target)) return false;
  *data = {.type = IsNone(target.infobase) ? LinkType::kJump : LinkType::kInterJump,
           .id = target.destination,
           .infobaseId = target.infobase,
           .locator = target.locator,
           .name = target.name};
  return true;
}

// The path in the dialog decides the resulting type: with an empty path, the link becomes a kQuery
// in this infobase, otherwise a kInterQuery.
bool AskForQuery(ZWND owner, tagTAV* infobase, LinkData* data) {
  tagTAVID searched{};
  char path[QUERYDLG_PATH_SIZE] = "";
  // If the linked infobase isn't found, the dialog starts with the stored locator. The array is
  // zeroed and at most its size minus 1 is copied, so the path stays terminated even if it is cut
  // off.
  const std::string found = dialogs::FindLinkedInfobase(infobase, data->locator);
  (found.empty() ? data->locator : found).copy(path, sizeof path - 1);
  // The dialog edits the query in this buffer. An old query of 100 characters gives a buffer of
  // 2148 bytes. `length` goes in as 100 and afterwards tells how much of the buffer is the new
  // query.
  std::string stored = data->query + std::string(kRoomForQuery, '\0');
  auto length = static_cast<uint32_t>(data->query.size());
  int32_t onlyHits = data->showsOnlyHits;
  const int32_t result = Query_LinkDialogA(owner, infobase, nullptr, &searched, path, stored.data(), &length,
                                           static_cast<uint32_t>(stored.size()), &onlyHits);
  if (result != 0 && result != ZRCTRL_CANCELLED) ShowMessage(owner, ZrCtrl_GetErrorA(), desk::kIconStop);
  if (result != 0) return false;
  // A query can begin with a prefix that determines how it is interpreted. The dialog returns the query
  // without this prefix, so the prefix of the old query is added again.
  const query::SplitQuery before = query::SplitPrefix(data->query);
  *data = {.type = *path ? LinkType::kInterQuery : LinkType::kQuery,
           .infobaseId = searched,
           .locator = dialogs::GetLocatorForLink(infobase, path),
           .query = (before.hasPrefix ? query::MakePrefix(before.component) : "") + stored.substr(0, length),
           .showsOnlyHits = onlyHits != 0};
  return true;
}

bool AskForCommand(ZWND owner, KxMsgProc reader, LinkData* data) {
  const LinkableReaderCommands commands(reader);
  if (commands.AreAvailable()) return dialogs::CommandLinkDialog(owner, &data->text);
  ShowMessage(owner, msg::kNoReaderCommands, desk::kIconStop);
  return false;
}

// The type is reduced to the one that has a dialog, so a kInterJump is edited like a kJump.
bool Ask(ZWND owner, const LinkEditorParameters& picture, LinkData* data) {
  tagTAV* infobase = picture.infobase;
  switch (GetDialogLinkType(data->type)) {
    case LinkType::kJump:
      return AskForJump(owner, infobase, data);
    case LinkType::kQuery:
      return AskForQuery(owner, infobase, data);
    case LinkType::kNamedPopup:
      return dialogs::NamedPopupDialog(owner, infobase, nullptr, &data->id, true) > dialogs::kNoNamedPopup;
    case LinkType::kData:
      return dialogs::Data_LinkDialog(owner, infobase, &data->id);
    case LinkType::kObject:
      return dialogs::ObjectManagerDialog(owner, infobase, &data->id);
    case LinkType::kProgram:
      // The limit grows with the old text, so that a long command line isn't cut: 1500 characters
      // give 1501 bytes, 200 give 1024.
      return dialogs::ProgramLinkDialog(owner, &data->text,
                                        std::max(kRoomForCommandLine, data->text.size() + 1));
    case LinkType::kCommand:
      return AskForCommand(owner, picture.reader, data);
    default:
      return dialogs::WebLinkDialog(owner, infobase, &data->text);
  }
}

}  // namespace

std::optional<Link> AskForLink(ZWND owner, const LinkEditorParameters& picture, LinkType type, Link link) {
  ResolveTarget(picture.infobase, &link);
  // The old target is the starting point only if the same dialog edits it. A kInterJump keeps its
  // target when `type` is kJump, but a query doesn't, and the dialog then starts with empty data.
  const std::optional<LinkData> old = GetDialogLinkType(link.Type()) == type ? link.Target() : std::nullopt;
  LinkData target = old.value_or(LinkData{type});
  if (!Ask(owner, picture, &target)) return std::nullopt;
  // Uses the type after the dialog, which may differ from `type`.
  if (FindLinkKind(target.type)->itemClass)
    target.name = FindItemName(picture.infobase, target).value_or(kUnreadableName);
  // The popup text belonged to the old target, so it is dropped when the link starts afresh.
  if (!old) link.popupText.clear();
  if (link.SetTarget(target)) return link;
  ShowMessage(owner, msg::kTargetTooLong, desk::kIconStop);
  return std::nullopt;
}

}  // namespace handlers::hgx
