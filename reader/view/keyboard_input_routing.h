// Decides whether typed letters go into the text or into the query box. After a search, users read, highlight
// text and write notes. Then they type the next query, usually without checking where the caret is. So while
// a view has a query, the target of typed letters depends on what the user did last. Each document window
// remembers its own target:
//
//   After a search or a jump to a hit, letters go into the query box. So do Backspace and, if all records are
//   shown, Ctrl+A. If Ctrl+A has selected text instead, Ctrl+V still replaces the query and not this text.
//   After a click or an arrow key, they go into the text until the user adds a note or another annotation, or
//   follows a link.
//   After the user has written, inserted or formatted something, they go into the text until the next search
//     or click.
//
// In the table of contents, letters and digits also go into the query box after a search or a jump to a hit,
// even if the user has cleared the query since. After a click or an arrow key there, they are commands: for
// example, "2" shows two levels. The characters +, - and * always open or close the current branch.
//
// Key presses are detected automatically. Everything else is reported through the functions below. `document`
// is the document window of a view or a popup.
#pragma once

#include <cstdint>
#include <string_view>

#include "platform/desk/types.h"

namespace reader {

struct tagTAVVIEW;

// Call this function after a search, and after moving to a hit. It affects the table of contents and all
// documents in the view, including popups.
void OnSearched(ZWND view);
// Call this function after a click in the text, and when the user opens a popup to write in it.
void OnTextClicked(ZWND document);
// Call this function instead after a click on a link or note. `isFollowed` is false if the user has to click
// twice to follow the link. Also call it when the user follows the link with the keyboard.
void OnLinkClicked(ZWND document, bool isFollowed);
// Returns whether letters that are typed in the view's active document go into the query box.
bool IsTypingQuery(ZWND view);
// Call this function after a link has led to a view of another infobase. `isTypingQuery` says where letters
// went before. They then go into the query box there, too, although that view has no query yet.
void OnOtherInfobaseShown(ZWND view, bool isTypingQuery);
// Call this function after the user has cleared the query. If letters went into the query box before, they
// still do, because the user is about to type the next query.
void OnQueryCleared(ZWND view, bool wasTypingQuery);
// Call this function after the user has added a note, bookmark, group or highlighter, or has closed a popup
// that belongs to the text.
void OnTextAnnotated(ZWND document);
// Call this function in commands that write, insert or format something.
void OnTextEdited(ZWND document);

// Handles DOCUMENT_EVENT_TYPED. Returns the result code for that event.
int32_t HandleTypedText(ZWND view, ZWND document, std::string_view text);
// Handles CONTENTS_EVENT_KEYDOWN.
void HandleKeyInContents(tagTAVVIEW* view, uint32_t key);
// Handles CONTENTS_EVENT_CHAR. If the character goes into the query box, sets it to 0.
void HandleCharacterInContents(const tagTAVVIEW* view, uint32_t* character);
// Handles HITLIST_EVENT_CHAR. Everything that is typed in the hit list goes into the query box.
void HandleCharacterInHitList(uint32_t* character);

}  // namespace reader
