/*
 * Turns a stream of filter codes into a flat file and a definition file. Open creates the files,
 * WriteCode takes one code at a time, and Close completes the output. WriteCode drops disabled
 * codes and refuses misplaced ones, and DispatchCode passes the rest to the method that formats
 * them. The stack contents_ has the main text at the bottom; notes, popups, headers and captured
 * texts push an entry, which EndContent removes. Each entry has its own character format, table
 * and record code. Write walks down this stack to decide whether bytes go to a waiting table, the
 * definition file or the flat file.
 */
#include "filters/flat_file/writing/export_filter.h"

#include <algorithm>
#include <filesystem>
#include <utility>

#include "common/ascii_case.h"
#include "filters/flat_file/flat.enu.h"
#include "filters/kit/special_character_search.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/path.h"

namespace flat {
namespace {

using flt::Code;
using flt::FltOptGetInt;
using flt::ToStringView;

constexpr int32_t kNeedsName = 109;

// Returns a comma and the name, or an empty string if there is no name.
std::string FormatOptionalName(const char* name) {
  return ToStringView(name).empty() ? "" : ',' + FormatName(name);
}
// The comparison with the default ignores case, so "popup" for a popup yields an empty string as
// well.
std::string FormatFieldUnlessDefault(const char* field, std::string_view defaultField) {
  return ToStringView(field).empty() || platform::EqualNoCase(field, defaultField)
             ? ""
             : ",FD:" + FormatName(field);
}
std::string BeginCode(CodeWord word) {
  return '<' + GetLetters(word) + ':';
}

// Returns the name of another file in the same folder that differs from this one only in capitalization.
// Returns an empty string if there is none.
std::string FindNamesake(const std::string& path) {
  // With an error code, a folder that can't be read ends the loop instead of throwing an
  // exception, and the result is then empty.
  std::error_code error;
  const std::string name(platform::GetFileName(path));
  for (std::filesystem::directory_iterator file(platform::ToNativePath(platform::GetDir(path)), error), end;
       !error && file != end; file.increment(error)) {
    const std::string other = file->path().filename().string();
    if (other != name && platform::EqualNoCase(other, name)) return other;
  }
  return {};
}

// WriteCode refuses these codes before the first record, but only in the main text. In a header,
// for example, they are accepted even if no record has begun.
bool IsAllowedOnlyInRecords(TFCODE code) {
  return flt::GetCodeInfo(code).classes & (TFCLASS_IN_RECORD | TFCLASS_ENDS) || FindWord(kNamedLinks, code) ||
         (code >= TF_BRIXA_OBJECT && code <= TF_CLASS_OBJECT);
}

}  // namespace

// StyleSheet selects the output: a positive value writes definitions only, 0 writes both files,
// and -1 writes only the flat file. The unit is masked to 0 through 3, so that 5 becomes 1.
// isVersion31_ is taken from formatter_ and is used for writesIds_, so the members must be
// declared in this order.
ToTMF::ToTMF(const flt::FilterStartInfo& start)
    : CToFilter(start),
      formatter_(static_cast<MarkupTagFormatter::Unit>(FltOptGetInt(start.options, "Unit", 0) & 3),
                 FltOptGetInt(start.options, "TMF31", 0)),
      isVersion31_(formatter_.IsVersion31()),
      isStyleSheet_(FltOptGetInt(start.options, "StyleSheet", 0) > 0),
      hasDefinitions_(FltOptGetInt(start.options, "StyleSheet", 0) != -1),
      writesRecordIds_(FltOptGetInt(start.options, "RecID", 0)),
      writesIds_(FltOptGetInt(start.options, "IDs", 0) && !isVersion31_),
      writesComments_(FltOptGetInt(start.options, "Comments", 1)),
      writesInclude_(FltOptGetInt(start.options, "WriteDI", 1)),
      writesFullPaths_(FltOptGetInt(start.options, "FullPath", 0)),
      folderExtension_(flt::FltOptGetStr(start.options, "ObjDirExt")),
      flat_(*this),
      definitions_(*this) {}

int32_t ToTMF::BeginFile(File& file, const std::string& path, std::string_view type) {
  // If the full path can't be determined, the path is used as it was given.
  if (!platform::GetFullPath(path, &file.path)) file.path = path;
  if (const int32_t result = GetTemporaryPath(path, &file.temporaryPath)) return result;
  if (const int32_t result = file.out.Open(file.temporaryPath, file.path)) return result;
  // Version 3.1 files have neither the version code nor its banner.
  if (isVersion31_) return 0;
  WriteBanner(file, msg::kVersionBanner);
  file.out << "<VI:Brixa," << type << ",4.4>" << kLineEnd;
  return 0;
}

int32_t ToTMF::Open(const std::string& name) {
  // If the name is a symbolic link, use the path of its target, because readers look for the definition file
  // in the target's folder.
  std::string path;
  if (!platform::GetFullPath(name, &path)) path = name;
  // Resets what an earlier file left behind, so that the same object can write another one.
  banners_.clear();
  disableCount_ = 0;
  hasRecords_ = isHeadingAnnounced_ = isLevelListOpen_ = false;
  heading_ = {};
  const bool hasBoth = hasDefinitions_ && !isStyleSheet_;
  const std::string definitions = hasBoth ? flt::GiveNewExtension(path, "DEF") : path;
  int32_t result = 0;
  // A flat file named "out.DEF" would have itself as its definition file. This must be found out
  // before either file is opened.
  if (hasBoth && platform::ArePathsEquivalent(path, definitions)) {
    FltLogMessage(msg::kCannotCreateOutput,
                  {definitions, +platform::kSharingViolation, GetString(msg::kSameNameAsFlatFile)});
    result = TFERR_FILE;
  }
  if (!result && !isStyleSheet_) result = BeginFile(flat_, path, "TMF");
  if (!result && hasDefinitions_) result = BeginFile(definitions_, definitions, "DEF");
  if (result) {
    // The flat file may be open already when the definition file fails, so both are closed.
    for (File* file : {&flat_, &definitions_}) file->out.Close();
    return result;
  }

  objects_ = EmbeddedObjectFilePaths(
      flt::GiveNewExtension(definitions_.temporaryPath, folderExtension_.empty() ? "OB" : folderExtension_));
  if (const std::string other = hasBoth ? FindNamesake(definitions_.path) : ""; !other.empty())
    FltLogMessage(msg::kOtherDefinitions, {platform::GetFileName(definitions_.path), other});
  if (hasBoth && writesInclude_) {
    WriteBanner(flat_, msg::kIncludeBanner);
    flat_.out << "<DI:"
              << FormatName(writesFullPaths_ ? definitions_.path : platform::GetFileName(definitions)) << '>';
  }
  // The bottom entry stands for the main text. It is added last, because WriteCode takes an empty
  // stack to mean that no file is open.
  contents_ = {{TF_NONE, TFEXCLUDE_TOP}};
  return 0;
}

int32_t ToTMF::Close() {
  // Nothing is open, or Close was called before, so only an earlier failure is left to report.
  if (contents_.empty()) return GetFailure();
  while (contents_.size() > 1) {
    // Otherwise EndContent would take this end for that of a refused note and leave the content
    // open.
    contents_.back().rejectedNotes = 0;
    EndContent(contents_.back().end);
  }
  // A table in the main text may still be waiting in memory for its format, so it has to be ended
  // before the stack is cleared and the files are closed.
  EndTable(nullptr);
  EndLevelList();
  contents_.clear();

  int32_t result = 0;
  // Both files are ended even if the first one fails.
  for (File* file : {&definitions_, &flat_})
    if (file->out.IsOpen() && EndFile(*file)) result = TFERR_FILE;
  return result;
}

// Completes a file. If readers could mistake its encoding for UTF-8, adds a mark that identifies it as
// Windows-1252. If somebody converts the file to UTF-8 later, this also changes the bytes of the mark, so
// that it loses its effect.
int32_t ToTMF::EndFile(File& file) {
  // This can be decided only after everything else has been written, because a later byte can
  // still change the answer.
  if (file.out.LooksLikeUtf8()) file.out << kLineEnd << kCodePageMark << kLineEnd;
  return file.out.Close();
}

int32_t ToTMF::WriteCode(const Code& code) {
  // After a failure, every further code gets the same result and nothing more is written.
  if (const int32_t failure = GetFailure(); failure || code.code == TF_NONE) return failure;
  // DISABLE and ENABLE nest. After DISABLE DISABLE ENABLE the count is 1, so text is still
  // dropped, and it takes one more ENABLE to bring it to 0. An ENABLE without a DISABLE has no
  // effect.
  if (code.code == TF_DISABLE) ++disableCount_;
  if (disableCount_ || code.code == TF_ENABLE || contents_.empty()) {
    if (code.code == TF_ENABLE && disableCount_) --disableCount_;
    return 0;
  }
  // The methods below read a code's data without checking it again, so this has to come before
  // DispatchCode.
  if (const int32_t missing = code.CheckArguments()) return missing;
  const uint32_t classes = flt::GetCodeInfo(code.code).classes;
  const bool hasNoRecord = contents_.size() == 1 && !hasRecords_;
  if (classes & contents_.back().excluded || (hasNoRecord && IsAllowedOnlyInRecords(code.code)))
    return TFERR_REFUSED;
  const int32_t result = DispatchCode(code);
  // Many methods ignore the result of Write, so a failure that happened during this code is picked
  // up here and takes precedence.
  return GetFailure() ? GetFailure() : result;
}

int32_t ToTMF::DispatchCode(const Code& code) {
  // Check the most frequent codes first, because searching the tables takes time.
  if (code.code == TF_TEXT) return Text(code.Text());
  if (code.code == TF_CHARFORMAT) return WriteCharacterFormat(*code.DataAs<tagTAVCHARA>());
  if (code.code == TF_RECORD_NEW) return WriteRecord(code);
  if (code.code == TF_END_LINK) return Write("<EL>");
  // FindWord returns kNoWord, which is 0, for a code that isn't in the table, so the condition is
  // then false.
  if (const CodeWord word = FindWord(kBreaks, code.code)) {
    // Version 3.1 has no words for these: the proximity codes are accepted without output, and a
    // hard space becomes an ordinary one.
    if (isVersion31_ && (word == "PP"_w || word == "SE"_w)) return 0;
    return Write(isVersion31_ && word == "HS"_w ? " " : '<' + GetLetters(word) + '>');
  }
  if (const CodeWord word = FindWord(kMarks, code.code))
    return Write(BeginCode(word) + FormatName(code.Name()) + FormatOptionalId(code.NumberAs<tagTAVID>()) +
                 '>');
  if (const CodeWord word = FindWord(kApplied, code.code))
    return Write(BeginCode(word) + FormatName(code.Name()) + '>');
  if (FindWord(kNamedLinks, code.code)) return Link(code);
  if (FindWord(kInformation, code.code)) return Section(code);
  // This check and the next three depend on the numeric order of the TF_ constants.
  if (code.code >= TF_BEGIN_TABLE && code.code <= TF_COLBRK) return WriteTableCode(code);
  if (code.code >= TF_OK_BRIXA_OBJECT && code.code <= TF_REMOVE_CLASS_OBJECT) return WriteDefinition(code);
  if (code.code >= TF_RECONCILE_OPTION && code.code <= TF_PROPERTY_TAV_FONT) return WriteDefinition(code);
  if (code.code >= TF_BRIXA_OBJECT && code.code <= TF_CLASS_OBJECT) return PlaceObject(code);

  switch (code.code) {
    case TF_REMAP_RECORD_NEW:
      // The replacement belongs to the current content and is gone when that ends. Mapping
      // RECORD_NEW to itself is stored as TF_NONE, which also keeps WriteRecord from calling
      // itself forever.
      contents_.back().recordCode = code.number == TF_RECORD_NEW ? TF_NONE : static_cast<TFCODE>(code.number);
      return 0;
    case TF_CUSTOM_HEADING:
      return WriteHeadingMark(code.number);
    case TF_CHAR_ATTR_FLAGS:
      return WriteFormatChanges(*code.DataAs<tagTAVCHARA>());
    case TF_PARAFORMAT:
      return Write(formatter_.FormatParagraphFormat(*code.DataAs<tagTAVPARA>(), kOwnCodes));
    case TF_END_CHAR_STYLE:
      return Write("</CS>");
    case TF_END_PEN:
      return Write("</PN>");
    case TF_END_FIELD:
      return Write("</FD:" + FormatName(code.Name()) + '>');
    case TF_COMMENT:
      return Comment(code.Text());
    case TF_GENERATE:
      return FindWord(kGenerated, code.number)
                 ? Write('<' + GetLetters(FindWord(kGenerated, code.number)) + '>')
                 : 0;

    case TF_JUMP_LINK:
    case TF_OBJECT_LINK:
    case TF_PROGRAM_LINK:
    case TF_QUERY_LINK:
    case TF_ENDNOTE_LINK:
    case TFX_CUSTOM_LINK:
      return Link(code);
    case TF_POPUP_LINK:
      return WritePopup(code);
    case TF_NOTE:
    case TF_DEFINE_NAMED_POPUP:
      return Note(code);
    case TF_HEADER:
    case TF_FOOTER:
      return Section(code);
    case TF_RESERVED_D1:
      // The data of this code is where the caller expects the new handle, so it is written to in
      // spite of the const.
      return BeginCapturedText(const_cast<uintptr_t*>(code.DataAs<uintptr_t>()));
    case TF_RESERVED_D3:
      // Only the newest captured text can be inserted, so the handle of a replaced one is refused.
      return code.number == lastCapture_ ? Write("<DW>") : TFERR_REFUSED;
    case TF_RESERVED_D4:
      return 0;
    case TF_START_LINK_TEXT:
    case TF_END_NOTE:
    case TF_END_NAMED_POPUP:
    case TF_RESERVED_D2:
      return EndContent(code.code);
    case TF_END_HEADER:
    case TF_END_FOOTER:
    case TF_END_RESOURCE:
      // Section uses the same end for headers, footers and information, so each of these three
      // codes can end any of them.
      return EndContent(TF_END_RESOURCE);

    case TF_TITLE:
    case TF_REV_DATE:
      return WriteInfobaseProperty(code.code == TF_TITLE ? "TT"_w : "RE"_w, FormatName(code.Name()),
                                   code.number);
    case TF_TITLE_PAGE:
      return isVersion31_ ? TFERR_NOT_HANDLED
                          : WriteInfobaseProperty("TP"_w, FormatName(code.Name()), code.number);
    case TF_31_TITLE_PAGE:
    case TF_WALLPAPER:
    case TF_ADD_LEVEL:
    case TF_END_LIST:
      return WriteDefinition(code);
    case TF_INCLUDE_DEF:
      // If there is no definition file of our own, the reference goes into the flat file.
      return hasDefinitions_ ? WriteDefinition(code) : Write("<DI:" + FormatName(code.Name()) + '>');
    case TF_INCLUDE_TMF:
      return Write("<FI:" + FormatName(code.Name()) + '>');
    default:
      return TavFltWriteCode(code);
  }
}

// Writes text or codes to the file. The code for a table or cell can't be written until its format is known.
// Until then, its content is stored in memory instead. If several nested tables or cells are waiting for
// their format, the text is added to the innermost one. Only the outermost `contentDepth` texts in
// `contents_` are searched for such tables.
int32_t ToTMF::Write(std::string_view bytes, size_t contentDepth, bool intoCell) {
  if (isStyleSheet_) return TFERR_NOT_HANDLED;
  if (intoCell) EnsureCell();
  // Goes from the innermost content outward. Anything inside an outer table belongs to one of its
  // cells, so from the second step on intoCell is true. For a note in a cell that waits for its
  // format, the note has no table, and the next step finds the cell's text.
  for (size_t i = contentDepth; i-- > 0; intoCell = true) {
    std::optional<Table>& table = contents_[i].table;
    std::string* target = !table                               ? nullptr
                          : intoCell && table->IsCellPending() ? &table->cellContent
                          : table->isPending                   ? &table->content
                                                               : nullptr;
    // Without a target, quoted content goes to the definition file. Other content leaves the
    // decision to the next outer entry, and finally to the flat file.
    if (!target && !contents_[i].isQuoted) continue;
    if (target) *target += bytes;
    if (!target) definitions_.out << bytes;
    return 0;
  }
  flat_.out << bytes;
  return 0;
}

void ToTMF::WriteBanner(File& file, uint32_t bannerTextId) {
  // Each banner is written once, except the version banner, which both files need. After the first
  // record, a banner in the flat file would end up in the text of a record, so it is left out.
  if ((hasRecords_ && &file == &flat_) ||
      (!banners_.insert(bannerTextId).second && bannerTextId != msg::kVersionBanner))
    return;
  const std::string_view text = GetString(bannerTextId);
  const auto length = static_cast<int>(text.size());
  // Centers the text between the stars. For 17 characters, the indent is (46 - 17) / 2 + 4 = 18,
  // which gives 11 spaces before the text and 50 - 18 - 17 = 15 after it. The lower limits here
  // and below keep the counts of spaces positive for long texts, since a negative count would
  // become a huge size.
  const int indent = std::max(8, (46 - length) / 2 + 4);
  const std::string stars(47, '*');
  if (bannerTextId != msg::kVersionBanner) file.out << kLineEnd << kLineEnd;
  file.out << "<CM> " << stars << kLineEnd;
  file.out << "     **" << std::string(indent - 7, ' ') << text
           << std::string(std::max(1, 50 - indent - length), ' ') << "**" << kLineEnd;
  file.out << "     " << stars << " </CM>" << kLineEnd;
}

std::string ToTMF::FormatOptionalId(const tagTAVID* id, std::string_view separator) const {
  return id && writesIds_ ? std::string(separator) + MarkupTagFormatter::FormatId(*id) : "";
}

int32_t ToTMF::WriteRecord(const Code& code) {
  if (isStyleSheet_) return TFERR_NOT_HANDLED;
  Content& content = contents_.back();
  const std::string_view level = code.Name();
  // The replacement from REMAP_RECORD_NEW applies only to records without a level. The first
  // record of the main text is never replaced, because the text after it needs a record to be in.
  if (content.recordCode && level.empty() && (hasRecords_ || contents_.size() > 1))
    return WriteCode({content.recordCode});
  // Records can't begin inside other content or a table. There, a line end in headers and
  // information, or a paragraph end elsewhere, keeps the texts apart.
  if (content.end == TF_END_RESOURCE && !content.table) return WriteCode({TF_END_LINE});
  if (content.end != TF_NONE || content.table) return WriteCode({TF_END_PARA});

  // The banner must come before hasRecords_ is set, because WriteBanner writes nothing to the flat
  // file after that.
  WriteBanner(flat_, msg::kRecordsBanner);
  hasRecords_ = true;
  // An announced heading applies to this record only, so the flag is cleared as it is read.
  heading_.BeginRecord(!level.empty(), std::exchange(isHeadingAnnounced_, false));
  // A record starts without any character format, so the next format has to be written even if it
  // equals that of the previous record.
  content.format.mask = 0;
  flat_.out << kLineEnd << "<RD";
  if (const tagTAVID* id = code.NumberAs<tagTAVID>(); id && writesRecordIds_)
    flat_.out << ',' << (isVersion31_ ? std::to_string(id->serial) : MarkupTagFormatter::FormatId(*id));
  if (!level.empty()) flat_.out << ':' << FormatName(level) << (heading_.IsAnnounced() ? ",CH" : "");
  flat_.out << '>';
  return 0;
}

int32_t ToTMF::WriteHeadingMark(uintptr_t mark) {
  if (isStyleSheet_) return TFERR_NOT_HANDLED;
  // If a heading was announced but not begun, its end has no counterpart and is ignored.
  if (isVersion31_ || mark > FLTHEADING_END || (mark == FLTHEADING_END && heading_.IsAnnounced())) return 0;
  if (mark == FLTHEADING_ANNOUNCE) {
    isHeadingAnnounced_ = true;
  } else if (const uint32_t message =
                 mark == FLTHEADING_BEGIN ? heading_.BeginHeading() : heading_.EndHeading()) {
    // A misplaced mark is reported and left out, and writing goes on.
    FltLogMessage(message);
  } else {
    return Write(mark == FLTHEADING_BEGIN ? "<BH>" : "<EH>");
  }
  return 0;
}

int32_t ToTMF::Text(std::string_view text) {
  // A quoted text ends at a quotation mark, so there that character is doubled instead of "<".
  const uint8_t escaped = contents_.back().isQuoted ? '"' : '<';
  while (true) {
    // Copies everything up to the next special byte in one piece. For 'a<', a zero byte and 'b',
    // this writes "a", "<<", a space and "b", since each control character becomes a space.
    const size_t plain =
        flt::CountUntil(text, [escaped](uint8_t byte) { return (byte < ' ') | (byte == escaped); });
    const int32_t result = Write(text.substr(0, plain));
    if (plain == text.size()) return result;
    Write(text[plain] == escaped ? std::string(2, text[plain]) : " ");
    text.remove_prefix(plain + 1);
  }
}

int32_t ToTMF::Comment(std::string_view comment) {
  constexpr std::string_view kEnd = "</CM>";
  if (!writesComments_ || contents_.back().excluded == TFEXCLUDE_INFORMATION) return 0;
  std::string text(comment);
  std::ranges::replace(text, '\0', ' ');
  // An end code inside the comment would end it too early, so a space is put after its "<", and
  // "</cM>" becomes "< /cM>". The comparison ignores case.
  for (size_t at = 0; (at = text.find('<', at)) != text.npos; ++at)
    if (common::EqualIgnoringAsciiCase(std::string_view(text).substr(at, kEnd.size()), kEnd))
      text.insert(at + 1, 1, ' ');
  return Write("<CM>" + text + "</CM>" + kLineEnd);
}

int32_t ToTMF::WriteCharacterFormat(const tagTAVCHARA& format) {
  flt::CFltChar& current = contents_.back().format;
  // `format` is the complete new format, not a change: an attribute that it doesn't specify goes
  // back to the style's value. If nothing differs from the current format, no code is written.
  const uint32_t changes = FindChangedAttributes(current, format);
  if (!changes) return 0;
  tagTAVCHARA changed = current = format;
  // Splits the differences into attributes with a new value and, in the last argument, attributes
  // that are no longer specified. Going from bold=0 with a size to just bold=0 leaves this mask
  // empty and resets only the size.
  changed.mask &= changes;
  return Write(formatter_.FormatCharacterFormat(changed, kOwnCodes, changes & ~format.mask));
}

// Writes a change to the character format. The attributes whose bits are set in `changes.mask` get new
// values. Any other attribute that isn't 0 in `changes` is reset, so that the style determines its value
// again.
int32_t ToTMF::WriteFormatChanges(const tagTAVCHARA& changes) {
  tagTAVCHARA zero{.mask = UINT32_MAX}, values = changes;
  values.mask = UINT32_MAX;
  // Comparing with zeros under a full mask finds all attributes whose value isn't 0. With only
  // bold in the mask but both bold=1 and italic=1, bold is set and italic is reset.
  const uint32_t removed = FindChangedAttributes(zero, values) & ~changes.mask;
  flt::CFltChar& current = contents_.back().format;
  current.Merge(changes);
  current.mask &= ~removed;
  return Write(formatter_.FormatCharacterFormat(changes, kOwnCodes, removed));
}

int32_t ToTMF::Link(const Code& code) {
  const bool isNewer =
      code.code == TF_ENDNOTE_LINK || code.code == TFX_CUSTOM_LINK || FindWord(kNamedLinks, code.code);
  if (isVersion31_ && isNewer) return TFERR_NOT_HANDLED;
  // This link has no style, so it is handled before the style is looked up.
  if (code.code == TFX_CUSTOM_LINK)
    return Write("<UL:" + FormatName(code.Name()) + ',' + std::string(code.SecondName()) + '>');
  const std::string_view styleName = flt::GetLinkStyleName(code);
  const std::string style =
      FormatName(styleName.empty() ? GetString(flt::FindDefaultLinkStyle(code.code)->nameId) : styleName) +
      ',';

  switch (code.code) {
    case TF_JUMP_LINK: {
      const auto& link = *code.DataAs<FLTJUMPLINK>();
      return Write("<JL:" + style + FormatName(ToStringView(link.destination)) +
                   FormatOptionalId(code.NumberAs<tagTAVID>()) + FormatOptionalName(link.locator) + '>');
    }
    case TF_OBJECT_LINK: {
      const auto& link = *code.DataAs<FLTOBJECTLINK>();
      const std::string locator = FormatOptionalName(link.locator);
      std::string className =
          ToStringView(link.className) == "Brixa Objects" ? "" : FormatOptionalName(link.className);
      // The locator is the third parameter after the style and object, so an omitted class leaves
      // an empty place: ",," comes before the locator.
      if (className.empty() && !locator.empty()) className = ",";
      return Write("<OL:" + style + FormatName(ToStringView(link.object)) + className + locator +
                   (link.fitsWindow ? ",ZM>" : ">"));
    }
    case TF_PROGRAM_LINK:
      return Write("<PL:" + style + FormatName(ToStringView(code.DataAs<FLTPROGRAMLINK>()->command)) + '>');
    case TF_QUERY_LINK: {
      const auto& link = *code.DataAs<FLTQUERYLINK>();
      return Write("<QL:" + style + FormatName(ToStringView(link.query)) + (link.showsOnlyHits ? ",RH" : "") +
                   FormatOptionalName(link.locator) + '>');
    }
    case TF_ENDNOTE_LINK: {
      const auto& link = *code.DataAs<FLTQUERYNOTE>();
      // The title follows the size, so the size is written whenever there is a title, even if
      // width and height are 0.
      const std::string title = FormatOptionalName(link.title);
      const std::string size = link.width || link.height || !title.empty()
                                   ? formatter_.FormatWindowSize(link.width, link.height)
                                   : "";
      return Write("<EN:" + style + FormatName(ToStringView(link.query)) + size + title + '>');
    }
    default:
      return Write(BeginCode(FindWord(kNamedLinks, code.code)) + style + FormatName(code.Name()) + '>');
  }
}

int32_t ToTMF::PlaceObject(const Code& code) {
  // Version 3.1 accepts only its own object code, and newer files accept all except that one.
  if (isVersion31_ != (code.code == TF_31_OBJECT)) return TFERR_NOT_HANDLED;
  std::string object;
  if (code.code == TF_BRIXA_OBJECT || code.code == TF_OLE_OBJECT) {
    object = (code.code == TF_OLE_OBJECT ? "OL:" : "FO:") + FormatName(code.Name());
  } else {
    const auto& name = *code.DataAs<FLTOBJECTNAME>();
    const std::string_view className =
        isVersion31_ && ToStringView(name.className) == "Picture" ? "Metafile" : ToStringView(name.className);
    object = (isVersion31_ ? "" : "CL:") + FormatName(ToStringView(name.name)) + ',' + FormatName(className);
  }
  return Write("<OB:" + object + formatter_.FormatPlacement(code.NumberAs<tagTAVXPICTURE>()) + '>');
}

int32_t ToTMF::WritePopup(const Code& code) {
  const FLTPOPUPLINK link = code.data ? *code.DataAs<FLTPOPUPLINK>() : FLTPOPUPLINK{};
  std::string text = "<PW";
  // Without data, newer files get a plain "<PW>". Version 3.1 gets the default style and size
  // spelled out.
  if (code.data || isVersion31_) {
    text += ':' + FormatName(ToStringView(link.style).empty()
                                 ? GetString(flt::FindDefaultLinkStyle(code.code)->nameId)
                                 : link.style);
    text += formatter_.FormatWindowSize(link.width, link.height);
  }
  if (!isVersion31_) text += FormatOptionalName(link.title) + FormatFieldUnlessDefault(link.field, "Popup");
  // The code belongs to the surrounding text, so it is written before the popup's own entry is
  // pushed.
  Write(text + '>');
  contents_.push_back({TF_START_LINK_TEXT, TFEXCLUDE_POPUP, "<LT>"});
  return 0;
}

int32_t ToTMF::Note(const Code& code) {
  const bool isNamed = code.code == TF_DEFINE_NAMED_POPUP;
  const FLTNOTE note = code.data ? *code.DataAs<FLTNOTE>() : FLTNOTE{};
  if (isNamed && (isVersion31_ || isStyleSheet_)) return TFERR_NOT_HANDLED;
  if (isNamed && ToStringView(note.title).empty()) return kNeedsName;
  if (contents_.size() > 1) {
    // The text of a refused note goes into the surrounding content. Its end code will still
    // arrive, so it is counted here, and EndContent doesn't mistake it for the end of the outer
    // note.
    ++contents_.back().rejectedNotes;
    return TFERR_REFUSED;
  }
  if (isNamed) WriteBanner(flat_, msg::kNamedPopupsBanner);
  std::string text = isNamed ? "<DP" : "<NT";
  // The formatted size begins with a comma, which the colon replaces: ",2,2" becomes ":2,2".
  if (code.data || isVersion31_) text += ':' + formatter_.FormatWindowSize(note.width, note.height).substr(1);
  if (!isVersion31_) text += FormatOptionalName(note.title) + FormatFieldUnlessDefault(note.field, "Note");
  Write(text + formatter_.FormatMode(isNamed ? code.number : 0) + '>');
  contents_.push_back(
      {isNamed ? TF_END_NAMED_POPUP : TF_END_NOTE, TFEXCLUDE_POPUP, isNamed ? "</DP>\r\n" : "</NT>\r\n"});
  return 0;
}

// Begins captured text, which can be inserted repeatedly. A flat file can have only one captured text at a
// time, so a new one replaces the old one.
int32_t ToTMF::BeginCapturedText(uintptr_t* handle) {
  if (isStyleSheet_) return TFERR_NOT_HANDLED;
  if (contents_.size() > 1) return TFERR_REFUSED;
  *handle = ++lastCapture_;
  Write("<DD>");
  contents_.push_back({TF_RESERVED_D2, TFEXCLUDE_POPUP, "</DD>\r\n"});
  return 0;
}

// Begins a header, a footer or a description of the infobase. These texts are allowed between records and in
// their text, but not in tables, popups and other separate texts.
int32_t ToTMF::Section(const Code& code) {
  // In version 3.1, information isn't a text of its own but a quoted parameter of a code in the
  // definition file, so it can't be written without that file.
  const bool isInformation = FindWord(kInformation, code.code), isQuoted = isInformation && isVersion31_;
  if (isStyleSheet_ || contents_.size() > 1 || contents_[0].table || (isQuoted && !hasDefinitions_))
    return TFERR_REFUSED;
  const std::string word = GetLetters(isInformation            ? FindWord(kInformation, code.code)
                                      : code.code == TF_HEADER ? "HE"_w
                                                               : "FO"_w);
  EndLevelList();
  WriteBanner(isQuoted ? definitions_ : flat_, msg::kInformationBanner);
  // Unlike in Note, the entry is pushed before the opening code is written, because its isQuoted
  // flag is what directs Write to the definition file.
  contents_.push_back({TF_END_RESOURCE, isInformation ? +TFEXCLUDE_INFORMATION : +TFEXCLUDE_HEADER,
                       (isQuoted ? "\">" : "</" + word + '>') + kLineEnd, isQuoted});
  return Write('<' + word + (isQuoted ? ":\"" : formatter_.FormatMode(code.number) + '>'));
}

int32_t ToTMF::EndContent(TFCODE end) {
  Content& content = contents_.back();
  // The ends of refused notes come before the end of this content, because those notes were begun
  // inside it.
  if (content.rejectedNotes && (end == TF_END_NOTE || end == TF_END_NAMED_POPUP)) {
    --content.rejectedNotes;
    return TFERR_REFUSED;
  }
  if (content.end != end) return TFERR_REFUSED;
  // Completes a table that was left open, so that its text comes before the end code.
  EndTable(nullptr);
  // The entry is still needed here, both for its text and to let Write choose the right file, so
  // it is removed afterwards.
  Write(content.endText);
  contents_.pop_back();
  return 0;
}

int32_t ToTMF::WriteInfobaseProperty(CodeWord word, const std::string& parameters, uintptr_t mode) {
  if (isStyleSheet_) return TFERR_NOT_HANDLED;
  const std::string code = BeginCode(word) + parameters + formatter_.FormatMode(mode);
  // In the flat file, these properties come before the records. If that place has passed, or
  // inside a separate text, they go to the definition file if there is one. Version 3.1 puts them
  // there in any case.
  if (hasDefinitions_ && (isVersion31_ || hasRecords_ || contents_.size() > 1))
    return WriteDefinitionCode(msg::kInformationBanner, code);
  if (contents_.size() > 1 || contents_[0].table) return TFERR_REFUSED;
  WriteBanner(flat_, msg::kInformationBanner);
  return Write(code + '>' + kLineEnd);
}

}  // namespace flat
