// Functions for the commands that edit links of all types. The parameter `type` is a type of link within an
// infobase, such as kJump. The functions treat the corresponding links to other infobases, such as
// kInterJump, as the same type. If one of these functions fails, it sets the current error.
#pragma once

#include <functional>

#include "common/link_data.h"
#include "reader/view/link_navigation.h"

namespace reader {

enum class LinkDialogResult { kAccepted, kCancelled, kFailed };
// A function that displays a dialog for a link. It changes only those members of `data` that the user has
// edited.
using LinkDialog = std::function<LinkDialogResult(const tagTAVVIEW& view, common::LinkData* data)>;

// Displays the dialog, and then applies the link to the selected text. If nothing is selected, changes the
// link of this type at the caret.
bool EditLink(common::LinkType type, const LinkDialog& dialog);
// The update procedure for the command that edits this type of link.
bool DoLinkUI(tagCMDUI* ui, common::LinkType type);
// Returns the link at the caret, or null if it doesn't have this type.
LinkCopy GetLinkOfType(ZWND document, common::LinkType type);
// If there is a link of this type at the caret, returns its style. Otherwise, returns the style that is named
// after the type. If the infobase doesn't contain this style, adds it.
std::optional<tagTAVID> FindOrAddLinkStyle(const tagTAVVIEW& view, common::LinkType type);
// Returns null if a part of the link is too long to be stored.
LinkCopy MakeLinkRecord(const common::LinkData& data);

// Returns a link to a new, empty popup that has the default size.
LinkCopy MakePopupLink();
bool CanWritePopups(const tagTAVVIEW& view);
// Opens a popup next to the selection, so that the user can edit its text. The link is added to the selected
// text when the user saves the popup. If `style` is null, the popup is a note.
bool OpenPopupEditor(const tagTAVVIEW& view, const tagTAVLINKA& link, const tagTAVID* style);

}  // namespace reader
