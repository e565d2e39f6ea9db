/*
 * Merges two notes into one link that is known to be storable. The second note supplies the type
 * and the basis of the data, and the first one adds its title and text in front. Texts are
 * decoded, appended block by block and encoded again, and a trial write then checks the result.
 */
#include "controls/document/editor/notes_of_joined_paragraphs.h"

#include "common/link_data.h"
#include "controls/document/editor/command_progress.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"

namespace document {
namespace {

Record ReadText(const Link& note) {
  BytesReader reader(note.content);
  Record text = ReadStoredText(&reader);
  // Without this check, the error message shown for an unreadable text would be stored as part of
  // the joined note.
  CheckReadable(text);
  return text;
}

std::string JoinTexts(const Link& first, const Link& second) {
  // If one text is empty, the other keeps its stored bytes and needn't be decoded.
  if (first.content.empty()) return second.content;
  if (second.content.empty()) return first.content;
  Record text = ReadText(first);
  const Record below = ReadText(second);
  text.blocks.Append(below.blocks, 0, below.blocks.size());
  return GetStoredBytes([&](TokenSink& sink) { WriteStoredTokens(text, sink); });
}

// Returns the data of the joined note, which contains its size and title.
std::string JoinData(const Link& first, const Link& second) {
  const std::optional<common::LinkData> above = common::ReadLinkData(first.ToApiStruct());
  std::optional<common::LinkData> data = common::ReadLinkData(second.ToApiStruct());
  // The titles "A" and "B" become "A / B", but two equal titles remain a single one. Data that
  // can't be read falls back to that of the second note.
  if (!above || !data || above->text.empty() || above->text == data->text) return second.data;
  if (data->text.empty()) return first.data;
  data->text = above->text + " / " + data->text;
  const std::optional<std::vector<uint8_t>> bytes = common::WriteLinkData(*data);
  return bytes ? std::string(bytes->begin(), bytes->end()) : second.data;
}

}  // namespace

LinkPtr JoinNotes(const LinkPtr& first, const LinkPtr& second) {
  if (IsSameLink(first, second)) return second;
  const Link joined{second->type, JoinData(*first, *second), JoinTexts(*first, *second)};
  const tagTAVLINKA record = joined.ToApiStruct();
  LinkPtr note;
  // Any failure of the trial write ends the command with this message.
  if (controls::Guarded([&] { note = MakeStorableLink(&record, TXR_NOTE); }) != ZRCTRL_OK)
    throw CommandAborted(ZRCTRL_FAILED, controls::Ctl_Text(msg::kNotesTooLong));
  return note;
}

}  // namespace document
