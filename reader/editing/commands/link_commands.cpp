#include "reader/editing/commands/link_commands.h"

#include "controls/document_editing_api.h"
#include "controls/picture_and_object_pane.h"
#include "dialogs/links/link_target_dialogs.h"
#include "dialogs/objects/object_manager_dialog.h"
#include "reader/editing/commands/query_link_dialogs.h"
#include "reader/shell/main_window_api.h"

namespace reader {
namespace {

using common::LinkData;
using common::LinkType;

LinkDialogResult GetResult(bool accepted) {
  return accepted ? LinkDialogResult::kAccepted : LinkDialogResult::kCancelled;
}

LinkDialogResult AskForJump(const tagTAVVIEW& view, LinkData* data) {
  dialogs::JumpTarget target{data->id, data->name, data->infobaseId, data->locator};
  if (!dialogs::JumpLinkDialog(Frame_GetWindow(), view.infobase.get(), GetInfobaseFont(view), &target))
    return LinkDialogResult::kCancelled;
  *data = IsNone(target.infobase) ? LinkData{.type = LinkType::kJump, .id = target.destination}
                                  : LinkData{.type = LinkType::kInterJump,
                                             .infobaseId = target.infobase,
                                             .locator = target.locator,
                                             .name = target.name};
  return LinkDialogResult::kAccepted;
}

bool OpenPopupOfLink(const tagTAVVIEW& view, LinkType type, const tagTAVLINKA& link) {
  const std::optional<tagTAVID> style = FindOrAddLinkStyle(view, type);
  return style && OpenPopupEditor(view, link, &*style);
}

// Lets the user choose a popup as the link target. If the user chooses to create a new popup, this function
// opens a window for its text and returns kCancelled. The link is then added when the user saves the text.
LinkDialogResult AskForNamedPopup(const tagTAVVIEW& view, LinkData* data) {
  const dialogs::NamedPopupChoice choice =
      dialogs::NamedPopupDialog(Frame_GetWindow(), view.infobase.get(), nullptr, &data->id, false);
  if (choice != dialogs::kNewNamedPopup) return GetResult(choice == dialogs::kExistingNamedPopup);
  return OpenPopupOfLink(view, data->type, *MakeLinkRecord(*data)) ? LinkDialogResult::kCancelled
                                                                   : LinkDialogResult::kFailed;
}

LinkDialogResult AskForData(const tagTAVVIEW& view, LinkData* data) {
  return GetResult(dialogs::Data_LinkDialog(Frame_GetWindow(), view.infobase.get(), &data->id));
}

LinkDialogResult AskForObject(const tagTAVVIEW& view, LinkData* data) {
  dialogs::ObjectTarget target{data->id, data->name, data->infobaseId, data->locator};
  if (!dialogs::ObjectManagerDialog(Frame_GetWindow(), view.infobase.get(), &target))
    return LinkDialogResult::kCancelled;
  LinkData chosen = IsNone(target.infobase) ? LinkData{.type = LinkType::kObject, .id = target.object}
                                            : LinkData{.type = LinkType::kInterObject,
                                                       .infobaseId = target.infobase,
                                                       .locator = target.locator,
                                                       .name = target.name};
  const auto getTarget = [](const LinkData& link) {
    return std::tie(link.id, link.infobaseId, link.locator, link.name);
  };
  chosen.fitsWindow = Object_GetFitWindow(view.object) != 0;
  if (getTarget(chosen) != getTarget(*data)) *data = chosen;
  return LinkDialogResult::kAccepted;
}

LinkDialogResult AskForProgram(const tagTAVVIEW&, LinkData* data) {
  constexpr size_t kDefaultSize = 1024;
  return GetResult(dialogs::ProgramLinkDialog(Frame_GetWindow(), &data->text,
                                              std::max(kDefaultSize, data->text.size() + 1)));
}

LinkDialogResult AskForCommand(const tagTAVVIEW&, LinkData* data) {
  return GetResult(dialogs::CommandLinkDialog(Frame_GetWindow(), &data->text));
}

LinkDialogResult AskForAddress(const tagTAVVIEW& view, LinkData* data) {
  return GetResult(dialogs::WebLinkDialog(Frame_GetWindow(), view.infobase.get(), &data->text));
}

}  // namespace

EXECUTE_PROC(Doc_DoJumpLink) {
  return EditLink(LinkType::kJump, AskForJump);
}
UPDATE_PROC(Doc_DoJumpLinkUI) {
  return DoLinkUI(ui, LinkType::kJump);
}

EXECUTE_PROC(Doc_DoNamedPopupLink) {
  return EditLink(LinkType::kNamedPopup, AskForNamedPopup);
}
UPDATE_PROC(Doc_DoNamedPopupLinkUI) {
  return DoLinkUI(ui, LinkType::kNamedPopup);
}

EXECUTE_PROC(Doc_DoEndNoteLink) {
  return EditLink(LinkType::kEndNote, AskForEndNote);
}
UPDATE_PROC(Doc_DoEndNoteLinkUI) {
  return DoLinkUI(ui, LinkType::kEndNote);
}

EXECUTE_PROC(Doc_DoQueryLink) {
  return EditLink(LinkType::kQuery, AskForQueryLink);
}
UPDATE_PROC(Doc_DoQueryLinkUI) {
  return DoLinkUI(ui, LinkType::kQuery);
}

EXECUTE_PROC(Doc_DoDataLink) {
  return EditLink(LinkType::kData, AskForData);
}
UPDATE_PROC(Doc_DoDataLinkUI) {
  return DoLinkUI(ui, LinkType::kData);
}

EXECUTE_PROC(Doc_DoObjectLink) {
  return EditLink(LinkType::kObject, AskForObject);
}
UPDATE_PROC(Doc_DoObjectLinkUI) {
  return DoLinkUI(ui, LinkType::kObject);
}

EXECUTE_PROC(Doc_DoProgramLink) {
  return EditLink(LinkType::kProgram, AskForProgram);
}
UPDATE_PROC(Doc_DoProgramLinkUI) {
  return DoLinkUI(ui, LinkType::kProgram);
}

EXECUTE_PROC(Doc_DoCommandLink) {
  return EditLink(LinkType::kCommand, AskForCommand);
}
UPDATE_PROC(Doc_DoCommandLinkUI) {
  return DoLinkUI(ui, LinkType::kCommand);
}

EXECUTE_PROC(Doc_DoWebLink) {
  return EditLink(LinkType::kWeb, AskForAddress);
}
UPDATE_PROC(Doc_DoWebLinkUI) {
  return DoLinkUI(ui, LinkType::kWeb);
}

EXECUTE_PROC(Doc_DoPopupLink) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditing);
  if (!view) return 1;
  const LinkCopy old = GetLinkOfType(view->activeDocument, LinkType::kPopup);
  return OpenPopupOfLink(*view, LinkType::kPopup, old ? *old : *MakePopupLink());
}
UPDATE_PROC(Doc_DoPopupLinkUI) {
  return DoLinkUI(ui, LinkType::kPopup);
}

EXECUTE_PROC(Doc_DoRemoveLink) {
  return RunOnActiveDocument(kNeedsEditing, [](ZWND document) {
    std::optional<CaretRestorer> caret;
    if (!Document_IsSelection(document)) {
      caret.emplace(document);
      SelectLinkAtCaret(document);
    }
    return Document_SetLink(document, nullptr, nullptr);
  });
}

UPDATE_PROC(Doc_DoRemoveLinkUI) {
  const ZWND document = FindActiveDocument(kNeedsEditing);
  return document && Document_GetLinkTypeA(document, nullptr) != 0;
}

EXECUTE_PROC(Doc_DoJumpDest) {
  const tagTAVVIEW* view = TavView_GetActive(kNeedsEditingRecords);
  if (!view) return 1;
  const ZWND document = view->activeDocument;
  tagTAV* infobase = view->infobase.get();
  tagTAVID old{};
  char name[TAV_NAME_SIZE] = "";
  if (Document_GetDestination(document, &old) && Tav_GetDestinationNameA(infobase, &old, name) != TAV_OK)
    old = {};
  tagTAVID destination = old;
  const TextAnchor place = CreateTextAnchor(document, DOCUMENT_CLICK_LINK, nullptr);
  if (!dialogs::JumpDestDialog(Frame_GetWindow(), infobase, GetInfobaseFont(*view), &destination) ||
      destination == old ||
      (ControlSucceeded(Document_SelectPlace(document, place.get())) &&
       ControlSucceeded(Document_SetDestination(document, &destination))))
    return 1;
  // The dialog has already added the new destination to the infobase, but setting it in the text has failed.
  // So remove it from the infobase again.
  if (Tav_GetDestinationNameA(infobase, &destination, name) == TAV_OK) Tav_RemoveDestinationA(infobase, name);
  return 0;
}

UPDATE_PROC(Doc_DoJumpDestUI) {
  const ZWND document = FindActiveDocument(kNeedsEditingRecords);
  return document && !Document_IsSelection(document);
}

}  // namespace reader
