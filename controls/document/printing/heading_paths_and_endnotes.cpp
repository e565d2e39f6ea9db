/*
 * Puts a heading line before the text of records to be printed, and numbers into it. HeadingPaths
 * remembers the last path, so records must pass through it in printing order. NoteList works in
 * two phases: AddNoteNumbers inserts numbers and stores the matching links in entries_, and
 * afterwards MakeEntry builds a list entry from each stored link. The position in entries_ gives
 * the number in both phases.
 */
#include "controls/document/printing/heading_paths_and_endnotes.h"

#include <algorithm>

#include "common/link_data.h"
#include "controls/document/printing/strings.enu.h"
#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "controls/rows/record_and_heading_lookup.h"
#include "platform/code_page.h"

namespace document {
namespace {

using common::LinkType;
using controls::Ctl_Text;

// Font sizes are in twips, so kListSize is 12 points. kMaxPathSize is in points.
constexpr int32_t kTwipsPerPoint = 20, kMaxPathSize = 1000;
constexpr int32_t kListSize = 240, kSpaceBeforeHeading = 288;
constexpr uint32_t kCentered = 1;
constexpr uint8_t kRomanFamily = 1, kAnsiCharSet = 1;

// If `face` is empty or `twips` is 0, the default font or font size is used.
tagTAVCHARA BoldFormat(std::string_view face, int32_t twips) {
  tagTAVCHARA format = DefaultCharFormat();
  format.bold = 1;
  if (twips > 0) format.fontSize = twips;
  if (!face.empty()) {
    // Clearing the whole array and copying at most its size minus 1 keeps the name terminated,
    // even if a long one is cut.
    std::ranges::fill(format.fontName, '\0');
    face.copy(format.fontName, sizeof format.fontName - 1);
    format.fontFamily = format.charSet = 0;
  }
  return format;
}

tagTAVCHARA ListFormat() {
  tagTAVCHARA format = BoldFormat("Times New Roman", kListSize);
  format.fontFamily = kRomanFamily;
  format.charSet = kAnsiCharSet;
  return format;
}

tagTAVPARA HeadingFormat() {
  tagTAVPARA format = DefaultParaFormat();
  format.spaceBefore = kSpaceBeforeHeading;
  format.flag2 = 1;  // keep with the next paragraph
  return format;
}

// Returns the record after inserting a paragraph before its text.
Record PrependParagraph(Record record, std::string text, const tagTAVCHARA& characters,
                        const tagTAVPARA& format) {
  // A control character in a heading or caption could be taken for a code such as a paragraph end,
  // so it becomes a blank.
  std::ranges::replace_if(text, IsControl, ' ');
  Paragraph heading{.attributes = InternedValue(ParaAttributes{MakeCanonical(format)})};
  heading.Append(text + kEndMark, {.attributes = InternedValue(CharAttributes{MakeCanonical(characters)})});
  // The old blocks are moved out first, because the new paragraph must be the first one in the
  // list.
  const TextPieceList<Block> blocks = std::exchange(record.blocks, {});
  record.blocks.Append({std::make_shared<const Paragraph>(std::move(heading))});
  for (const Block& block : blocks) record.blocks.Append(block);
  return record;
}

LinkType GetLinkType(const Link& link) {
  return common::FindLinkType(link.type);
}

std::optional<common::LinkData> ReadData(const Link& link, LinkType type) {
  return common::ReadLinkData(type, {reinterpret_cast<const uint8_t*>(link.data.data()), link.data.size()});
}

struct Content {
  std::string name;
  Record text;
};

Content ReadNamedPopup(const Link& link, tagTAV* infobase) {
  const auto data = ReadData(link, LinkType::kNamedPopup);
  // Without an infobase or readable link data, the entry still appears in the list, but without
  // name and text.
  if (!data || !infobase) return {"", Record::MakeEmpty()};
  char name[TAV_NAME_SIZE];
  tagTAVOBJECT* object = nullptr;
  int32_t result = Tav_GetObjectNameA(infobase, &data->id, name);
  if (result == TAV_OK) result = Tav_OpenObject(infobase, &data->id, TAVOBJECT_DIRECT, &object);
  if (result != TAV_OK) {
    controls::Ctl_SetManagerError(result);
    return {"", Record::MakeError(controls::Ctl_ErrorText())};
  }
  ObjectReader reader(object);
  return {name, ReadStoredText(&reader)};
}

// Returns the caption and the text of a popup or note. If it has no caption, `label` is used as the caption.
Content ReadOwnContent(const Link& link, const std::string& label) {
  constexpr size_t kSizeBytes = 4;
  const auto data = ReadData(link, LinkType::kPopup);
  BytesReader reader(link.content);
  // Link data of exactly 4 bytes means that there is no caption. If longer or shorter data can't
  // be read, the caption stays empty.
  return {link.data.size() == kSizeBytes ? label
          : data                         ? data->text.substr(0, common::kMaxLinkName)
                                         : "",
          ReadStoredText(&reader)};
}

}  // namespace

// A null `page_` turns the paths off. The font name may fill its array without a terminator, hence
// `strnlen`. A size of 12 points becomes 240 twips, and a negative one becomes 0, which selects
// the default size.
HeadingPaths::HeadingPaths(tagTAVPAGE* page, const tagDOCUMENTPRINTOPTIONS& options)
    : page_(options.path ? page : nullptr),
      format_(BoldFormat({options.pathFontName, strnlen(options.pathFontName, sizeof options.pathFontName)},
                         std::clamp(options.pathFontSize, 0, kMaxPathSize) * kTwipsPerPoint)) {}

Record HeadingPaths::AddHeadingPath(Record record) {
  if (!page_ || IsNone(record.id)) return record;
  std::string path;
  for (const controls::Heading& heading : controls::GetHeadingsAbove(page_, record.id))
    path += (path.empty() ? "" : " / ") + heading.text;
  // `last_` is replaced even if the path is empty. After the paths "A / B", "A / B", "" and "A /
  // B", the first and the last record get the line. Case is ignored in the comparison.
  if (platform::EqualNoCase(path, std::exchange(last_, path)) || path.empty()) return record;
  return PrependParagraph(std::move(record), path, format_, HeadingFormat());
}

Record NoteList::AddNoteNumbers(Record record) {
  if (!takesNotes_ && !takesPopups_) return record;
  // Collect the link at the start of each paragraph. A link that continues in the next paragraph gets its
  // number only at its end.
  std::vector<LinkPtr> firstLinks;
  record.ForEachParagraph(0, record.Length(), [&](const TextLocation& location) {
    firstLinks.push_back(location.run->link);
    return true;
  });
  // The last paragraph has no successor, so it gets an empty link. With three paragraphs, the list
  // has four elements, and the paragraphs receive elements 1, 2 and 3 as `following`.
  firstLinks.emplace_back();
  size_t next = 0;
  return record.TransformParagraphs(
      [&](const ParagraphPtr& source) { return AddNoteNumbers(record.level, *source, firstLinks[++next]); });
}

// Copies the paragraph run by run without its end mark, inserts the number of a popup after the
// last run of its link, then adds the number of the note and finally the end mark. `shownLink_`
// survives the call if a link continues in the next paragraph.
ParagraphPtr NoteList::AddNoteNumbers(const tagTAVID& level, const Paragraph& source,
                                      const LinkPtr& following) {
  const uint32_t endMark = source.Length() - 1;
  const ParaLook& look = typesetter_.GetParaLook(level, source);
  const Run* visibleRun = nullptr;
  Paragraph numbered{.attributes = source.attributes};
  for (size_t index = 0; index < source.runs.size(); ++index) {
    const Run& run = source.runs[index];
    numbered.Append(source, source.RunStart(index), std::min(run.end, endMark));
    // A run that consists only of the end mark doesn't count as text, unless the paragraph is
    // otherwise empty. Then a note can still get its number there.
    const bool hasText = source.RunStart(index) < endMark || endMark == 0;
    const bool isShown = hasText && !typesetter_.GetCharLook(look, run).isHidden;
    if (isShown) visibleRun = &run;
    if (!takesPopups_ || !run.link) continue;
    if (isShown) shownLink_ = run;
    // A link can consist of several runs, for example if one word in it is bold. It is compared
    // with the link of the next run, or at the end of the paragraph with that of the next
    // paragraph.
    const bool continues =
        IsSameLink(run.link, index + 1 < source.runs.size() ? source.runs[index + 1].link : following);
    const LinkType type = GetLinkType(*run.link);
    if (continues) continue;
    if (shownLink_ && (type == LinkType::kPopup || type == LinkType::kNamedPopup))
      AppendNumber({run.link, false}, *shownLink_, &numbered);
    // Links of other types are forgotten here too, so that their runs can't make a later hidden
    // popup count as visible.
    shownLink_.reset();
  }
  if (takesNotes_ && source.note && visibleRun) AppendNumber({source.note, true}, *visibleRun, &numbered);
  numbered.Append(source, endMark, endMark + 1);
  return std::make_shared<const Paragraph>(std::move(numbered));
}

// The entry is added first, so the size of the list is its number, starting at 1. The number takes
// its local format and style from `prototype`, but not its link.
void NoteList::AppendNumber(const NoteEntry& entry, const Run& prototype, Paragraph* paragraph) {
  entries_.push_back(entry);
  const CharAttributes plain{.local = prototype.attributes->local, .style = prototype.attributes->style};
  paragraph->Append('(' + std::to_string(entries_.size()) + ')', {.attributes = InternedValue(plain)});
}

Record NoteList::MakeTitle() {
  tagTAVPARA format = DefaultParaFormat();
  format.alignment = kCentered;
  return PrependParagraph({}, Ctl_Text(msg::kNotesAndPopups), ListFormat(), format);
}

// `index` starts at 0 and must be less than Count(). Index 2 gives a heading that starts with "3
// (", like the number "(3)" in the text.
Record NoteList::MakeEntry(size_t index, tagTAV* infobase) const {
  const auto& [link, isNote] = entries_[index];
  const std::string label = Ctl_Text(isNote ? msg::kPrintedNote : msg::kPrintedPopup);
  Content content = !isNote && GetLinkType(*link) == LinkType::kNamedPopup ? ReadNamedPopup(*link, infobase)
                                                                           : ReadOwnContent(*link, label);
  content.text.level = {};
  return PrependParagraph(std::move(content.text),
                          std::to_string(index + 1) + " (" + label + " - " + content.name + ")", ListFormat(),
                          HeadingFormat());
}

}  // namespace document
