// The handlers for codes that define styles, fields and objects, and for codes that contain information about
// the infobase.
#include <algorithm>
#include <cerrno>
#include <cmath>

#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/reading/import_filter.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/kit/strings.enu.h"
#include "platform/error_text.h"

namespace flat {
namespace {

// Packs a version into 16 bits, with the whole part in the high byte and the tenths digit in the
// low byte: 3.1 becomes 31 tenths, then 3 << 8 | 1 = 0x0301. The number is rounded before it is
// split, because 3.1 has no exact binary form and truncation could lose a tenth. The limit of
// 255.9 keeps the whole part within its byte.
uint16_t ReadVersion(TagParameterReader& in) {
  const long tenths = std::lround(std::clamp(in.ReadNumber(), 0.0, 255.9) * 10);
  return static_cast<uint16_t>(tenths / 10 << 8 | tenths % 10);
}

// Reads a text parameter that continues up to the end of the code. Returns it without line ends and without
// the quotation marks around it.
std::string ReadInlineText(TagParameterReader& in) {
  in.Accept(kColon);
  const bool isQuoted = in.IsNext('"');
  const std::string block = in.ReadBlock();
  std::string text;
  // Starts behind the opening quotation mark if there is one. A doubled mark stands for a single
  // one, so "a""b" gives a"b, and the first mark that isn't doubled ends the text. If that mark is
  // the last character, block[++i] reads the string's terminating null, which is valid and also
  // ends the loop.
  for (size_t i = isQuoted; i < block.size(); ++i) {
    if (isQuoted && block[i] == '"' && block[++i] != '"') break;
    // Drops line ends along with the other control characters, such as tabs. Without the cast,
    // bytes from 0x80 up would be negative where char is signed, and would be lost too.
    if (static_cast<uint8_t>(block[i]) >= ' ') text += block[i];
  }
  return text;
}

}  // namespace

// Reads the complete list before it sends the first level, so an error in a later name doesn't
// leave a partial list in the next filter.
void From_TMF31::HandleLevels(CodeWord) {
  std::vector<std::string> names{in_.Expect(kColon).ReadName()};
  while (in_.Accept(kSeparator)) names.push_back(in_.ReadName());
  Close();
  for (const std::string& name : names) {
    const int32_t result = SendCode(TF_ADD_LEVEL, name.c_str());
    // A filter that fails or doesn't handle levels gets neither the remaining names nor
    // TF_END_LIST. After other positive results, the loop goes on with the next name.
    if (result < 0 || result == TFERR_NOT_HANDLED) return;
  }
  SendCode(TF_END_LIST);
}

// Handles level styles (LE) and paragraph styles. Only LE can name a next level before its
// formats. A word after the comma that FindCode knows is taken as the start of the format list,
// not as that name.
void From_TMF31::HandleParagraphStyle(CodeWord code) {
  const std::string name = in_.Expect(kColon).ReadName();
  Formats formats;
  if (code == "LE"_w && !FindCode(in_.PeekWord(kComma)) && in_.Accept(kComma)) {
    formats.nextKind = FLTNEXT_LEVEL;
    formats.nextName = in_.ReadName();
  }
  // Passes the formats in and assigns the result, so that the next level read above is kept. A
  // call without this argument would start from empty formats and overwrite it.
  formats = ReadFormatList(kCharacter | kParagraph, formats);
  Close();
  // The definition only stores pointers, so this copy, like `formats`, must exist until SendCode
  // returns.
  const tagTAVPARA para = formats.GetPara();
  const tagFLTCHARPARADEF definition{.mode = formats.mode,
                                     .id = PointerOrNull(formats.id),
                                     .charFormat = &formats.character,
                                     .paraFormat = &para,
                                     .nextKind = formats.nextKind,
                                     .nextName = TextOrNull(formats.nextName)};
  SendCode(code == "LE"_w ? TF_DEFINE_LEVEL_STYLE : TF_DEFINE_PARA_STYLE, name.c_str(), &definition);
}

// A PD code always defines a pen and has no kind parameter. For the other codes, the keyword after
// the name decides between a character style and a link style.
void From_TMF31::HandleCharacterStyle(CodeWord code) {
  constexpr WordValue kKinds[] = {{"CS"_w, TF_DEFINE_CHAR_STYLE}, {"LK"_w, TF_DEFINE_LINK_STYLE}};
  const std::string name = in_.Expect(kColon).ReadName();
  const auto sent =
      code == "PD"_w ? TF_DEFINE_PEN : static_cast<TFCODE>(in_.Expect(kComma).ReadKeyword(kKinds));
  const Formats formats = ReadFormatList(kCharacter);
  Close();
  const tagFLTCHARDEF definition{
      .mode = formats.mode, .id = PointerOrNull(formats.id), .charFormat = &formats.character};
  SendCode(sent, name.c_str(), &definition);
}

// Without an IX list, the result is kIndexWords after EX, and the default options otherwise. With
// a list, only the list counts, and EX is reported and has no effect.
uint32_t From_TMF31::ReadIndexOptions(uint32_t type) {
  const bool isExclusive = in_.Accept(kComma, "EX"_w);
  if (!in_.Accept(kSeparator, "IX"_w)) return isExclusive ? kIndexWords : kDefaultIndexOptions;
  if (isExclusive) ReportProblem(msg::kExclusiveWithOptions);
  uint32_t options = 0;
  // The options can come in any order. NO is accepted but sets no bit and clears none, so a list
  // with only NO gives 0, not the default. The first item that isn't an option ends the list and
  // is left for the caller.
  while (true) {
    if (const auto option = in_.Accept(kSeparator, kIndexOptions)) {
      options |= *option;
    } else if (in_.Accept(kSeparator, "PE"_w)) {
      ReportProblem(msg::kPhraseOption);
    } else if (in_.Accept(kSeparator, "EX"_w)) {
      ReportProblem(msg::kExclusiveWithOptions);
    } else if (!in_.Accept(kSeparator, "NO"_w)) {
      break;
    }
  }
  // Words and value exclude each other, and apply only to text fields. Other types lose both bits
  // without a message. A text field that has both keeps the value and loses the words, and this is
  // reported.
  constexpr uint32_t kBoth = kIndexWords | kIndexValue;
  if (type != kTextField) return options & ~kBoth;
  if ((options & kBoth) != kBoth) return options;
  ReportProblem(msg::kWordsAndValue);
  return options & ~kIndexWords;
}

// The type is a keyword, or UR with a number that is passed on unchanged as the type. The picture
// can stand before or after the index options.
void From_TMF31::Field(CodeWord) {
  const std::string name = in_.Expect(kColon).ReadName();
  std::optional<uint32_t> type = in_.Accept(kComma, kFieldTypes);
  if (!type && in_.Accept(kComma, "UR"_w)) type = in_.Expect(kColon).Count();
  if (!type) throw BadCode{in_.IsNext(',') ? msg::kBadFieldType : msg::kCommaExpected};

  std::string picture;
  // Called at both possible positions; the second call does nothing if the first has found a
  // picture. A code word after the comma belongs to the options or formats, so the comma is left
  // unread. Anything else there must be in quotation marks.
  const auto readPicture = [&] {
    if (picture.empty() && !in_.PeekWord(kComma) && in_.Accept(kComma)) {
      if (!in_.IsNext('"')) throw BadCode{msg::kBadParameter};
      picture = in_.ReadOptionalName();
    }
  };
  readPicture();
  const uint32_t indexOptions = ReadIndexOptions(*type);
  readPicture();
  const Formats formats = ReadFormatList(kCharacter);
  Close();
  const tagFLTFIELDDEF definition{.mode = formats.mode,
                                  .id = PointerOrNull(formats.id),
                                  .charFormat = &formats.character,
                                  .type = *type,
                                  .indexOptions = indexOptions,
                                  .picture = TextOrNull(picture)};
  SendCode(TF_DEFINE_FIELD, name.c_str(), &definition);
}

// Asks the next filter whether it needs an object. If it does, sends the object's definition. The code for
// the definition is calculated from `queryCode`, because the codes TF_DEFINE_*_OBJECT are in the same order
// as TF_OK_*_OBJECT.
void From_TMF31::DefineObject(TFCODE queryCode, const void* name, const FileName& file,
                              FLTOBJECTDEF definition) {
  const std::string path = FindFile(file.systemName);
  // `definition` is a copy that belongs to this call, and it points into `path`, which therefore
  // must outlive both SendCode calls below.
  definition.file = path.c_str();
  if (!flt::IsTempFileObjName(file.name)) definition.originalFile = file.name.c_str();
  ReportProgress();
  // Only a result of 0 means that the object is wanted. The file is checked first, so the next
  // filter is never asked about a file that may not be included.
  if (!MayIncludeFile(path) || SendCode(queryCode, name, &definition) != 0) return;
  AddIncludedFile(path);
  SendCode(static_cast<TFCODE>(queryCode - TF_OK_BRIXA_OBJECT + TF_DEFINE_BRIXA_OBJECT), name, &definition);
}

void From_TMF31::HandleObject(CodeWord) {
  in_.Expect(kColon);
  // A kind is a two-letter word directly followed by a colon. In OL:Chart, the character at offset
  // 2 is the colon, so OL is the kind. In OLD it is D, so the text is read as the object's name.
  const CodeWord kind = in_.PeekWord() && in_.source->Peek(2) == ':' ? in_.ReadKeyword() : kNoWord;
  if (kind) in_.Expect(kColon);
  const std::string name = in_.ReadName();
  if (kind == "IP"_w) return DefineProperty(name);

  FLTOBJECTDEF definition{.mode = defaultMode_};
  in_.Expect(kComma);
  if (kind == "OL"_w) definition.version = ReadVersion(in_);
  // The meaning of this parameter depends on the kind: CL has a class name, which is required, and
  // most others have a handler, which can be empty. OL has the version in its place.
  const std::string second = kind == "OL"_w ? "" : kind == "CL"_w ? in_.ReadName() : in_.ReadOptionalName();
  const FileName file = in_.Expect(kComma).ReadFileName();
  // True for objects without a kind and for kinds not listed here. IP can't occur at this point,
  // because it has returned above.
  const bool isOlder = kind != "FO"_w && kind != "OL"_w && kind != "DL"_w && kind != "CL"_w;
  std::optional<tagTAVID> id;
  std::string format;
  // Reads flags, mode, ID and format in any order. The format must be tried last, because it
  // accepts any comma and would take the keywords as its name. CP has the value 0: it is accepted,
  // but sets no flag. If an item is repeated, the last mode, ID or format counts.
  while (!in_.IsNext('>')) {
    constexpr WordValue kFlags[] = {{"LI"_w, FLTOBJECT_LINKED}, {"IC"_w, FLTOBJECT_ICONIC}, {"CP"_w, 0}};
    if (const auto flag = in_.Accept(kComma, kFlags)) {
      definition.flags |= *flag;
    } else if (in_.Accept(kSeparator, "RP"_w)) {
      definition.mode = in_.ReadReplaceMode();
    } else if (in_.Accept(kSeparator, "ID"_w)) {
      id = in_.ReadId();
    } else if ((isOlder || kind == "FO"_w) && in_.Accept(kComma)) {
      format = in_.ReadName();
    } else {
      break;
    }
  }
  Close();
  definition.id = PointerOrNull(id);
  // The format of an older object is read in any case, but passed on only to a filter that accepts
  // objects of version 3.1.
  if (!isOlder || acceptsVersion31Objects_) definition.format = TextOrNull(format);
  if (kind != "CL"_w) definition.handler = TextOrNull(second);
  // Only this handler stores image files unchanged, so the writer can store them without its help.
  if (second == "Picture") definition.flags |= FLTOBJECT_KEEP_LARGE;

  const FLTOBJECTNAME classAndName{.className = kind == "DL"_w ? kDataClass : second.c_str(),
                                   .name = name.c_str()};
  // DL and CL objects are identified by class and name together, so they send a pair instead of a
  // plain name.
  if (kind == "DL"_w || kind == "CL"_w)
    return DefineObject(TF_OK_CLASS_OBJECT, &classAndName, file, definition);
  const TFCODE question = kind == "OL"_w             ? TF_OK_OLE_OBJECT
                          : acceptsVersion31Objects_ ? TF_OK_31_OBJECT
                                                     : TF_OK_BRIXA_OBJECT;
  DefineObject(question, name.c_str(), file, definition);
}

// Unlike DefineObject, this sends the content of the file, not its path. The file is read into
// memory as a whole and sent with a single code.
void From_TMF31::DefineProperty(const std::string& name) {
  const std::string path = FindFile(in_.Expect(kComma).ReadFileName().systemName);
  const uint32_t mode = in_.AcceptReplaceMode(defaultMode_);
  // An ID is allowed here, but its value isn't used.
  in_.AcceptId();
  Close();
  ReportProgress();
  if (!MayIncludeFile(path)) return;
  platform::CFile file;
  int error = file.TryOpen(platform::kOpenShared, path);
  std::string bytes;
  // The definition stores the length in 32 bits. The check comes before the resize, so no memory
  // is requested for a file that can't be sent.
  if (!error && file.GetSize() > UINT32_MAX)
    return ReportProblem(msg::kFileIsTooLarge, in_.source->GetOffset(), {path});
  if (!error) bytes.resize(file.GetSize());
  // A read can end early without a system error. EIO then takes its place, so that the incomplete
  // content is reported and not sent.
  if (!error && file.ReadAt(0, bytes.data(), bytes.size()) != bytes.size())
    error = file.SystemError() ? file.SystemError() : platform::ErrorFromErrno(EIO);
  if (error) {
    const bool isMissing = error == platform::kFileNotFound || error == platform::kPathNotFound;
    return ReportProblem(isMissing ? msg::kFileNotFound : msg::kCannotOpenForReading, in_.source->GetOffset(),
                         {path, error, FileErrorText(error)});
  }
  AddIncludedFile(path);
  const FLTPROPERTYDEF definition{
      .mode = mode, .data = bytes.data(), .length = static_cast<uint32_t>(bytes.size())};
  SendCode(TF_DEFINE_PROPERTY, name.c_str(), &definition);
}

void From_TMF31::HandleQueryTemplate(CodeWord) {
  const std::string name = in_.Expect(kColon).ReadName();
  const FileName file = in_.Expect(kComma).ReadFileName();
  const uint32_t mode = in_.AcceptReplaceMode(defaultMode_);
  const std::optional<tagTAVID> id = in_.AcceptId();
  Close();
  const FLTOBJECTNAME classAndName{.className = kTemplateClass, .name = name.c_str()};
  DefineObject(TF_OK_CLASS_OBJECT, &classAndName, file, {.mode = mode, .id = PointerOrNull(id)});
}

// Reads what kind of item is renamed or removed, and the colon that follows.
uint32_t From_TMF31::ReadItemKind(CodeWord code) {
  // A number, or RD for XX and ID for other codes, would identify the item in a way that isn't
  // supported.
  if (in_.AcceptBeforeNumber(kColon) || in_.Accept(kColon, code == "XX"_w ? "RD"_w : "ID"_w))
    throw BadCode{msg::kNotSupported};
  uint32_t kind;
  if (!in_.Accept(kColon, "OD"_w)) {
    kind = in_.Expect(kColon).ReadKeyword(kItemKinds);
  } else if (FindValue(kItemKinds, in_.PeekWord(kColon)) >= kFirstObjectKind) {
    // FindValue gives an empty optional for an unknown word, which compares as less than any kind,
    // so only true object kinds get here.
    kind = *in_.Accept(kColon, kItemKinds);
  } else if (code == "XX"_w) {
    // After OD without a kind, XX refers to an object with a class. Nothing more is consumed here;
    // the name follows the next colon, and HandleRemoveOrRename reads the class after it.
    kind = kClassObjectKind;
  } else {
    throw BadCode{msg::kBadParameter};
  }
  in_.Expect(kColon);
  return kind;
}

void From_TMF31::HandleRemoveOrRename(CodeWord code) {
  const uint32_t kind = ReadItemKind(code);
  const bool renames = code == "RN"_w;
  const std::string name = in_.ReadName();
  const std::string className = kind == kClassObjectKind ? in_.Expect(kComma).ReadName() : "";
  const std::string newName = renames ? in_.Expect(kComma).ReadName() : "";
  Close();
  const FLTOBJECTNAME classAndName{.className = className.c_str(), .name = name.c_str()};
  // The kind is added to the first code of its group, so the values in kItemKinds must match the
  // order of the TF_REMOVE_* and TF_RENAME_* codes. When an item is removed, the new name is null.
  SendCode(static_cast<TFCODE>((renames ? TF_RENAME_LEVEL : TF_REMOVE_LEVEL) + kind),
           kind == kClassObjectKind ? static_cast<const void*>(&classAndName) : name.c_str(),
           TextOrNull(newName));
}

void From_TMF31::Font(CodeWord) {
  constexpr int32_t kTenPoints = 200;
  const Formats formats = ReadFormatList(kCharacter);
  const tagTAVCHARA& font = formats.character;
  // The list can be valid and still lack a font name, without which there is nothing to define.
  // The size is optional.
  if (!(font.mask & TAVCHAR_FONT)) throw BadCode{msg::kNotValidWithin};
  Close();
  const flt::FontAttributes word{static_cast<uint16_t>(font.mask & TAVCHAR_SIZE ? font.fontSize : kTenPoints),
                                 font.charSet, static_cast<uint8_t>(formats.mode), font.fontFamily};
  SendCode(TF_PROPERTY_TAV_FONT, font.fontName, word.Pack());
}

void From_TMF31::HandleHitList(CodeWord) {
  constexpr size_t kMaxColumns = 64;
  constexpr uint32_t kDefaultWidth = 100;
  std::vector<FLTHITLISTCOLUMN> columns;
  std::vector<std::string> fields;
  while (const auto kind = in_.Accept(kSeparator, kColumnKinds)) {
    std::string field = kind == FLTHITLIST_FIELD ? in_.Expect(kColon).ReadName() : "";
    const uint32_t width = in_.AcceptBeforeNumber(kSeparator) ? in_.Count() : kDefaultWidth;
    // Further columns are still parsed, so that the rest of the code can be read, but they are
    // dropped: of 70 columns, the first 64 remain.
    if (columns.size() == kMaxColumns) continue;
    columns.push_back({.width = width, .kind = *kind});
    fields.push_back(std::move(field));
  }
  if (columns.empty()) throw BadCode{msg::kBadParameter};
  const flt::HitListSettings word{static_cast<uint16_t>(columns.size()),
                                  static_cast<uint16_t>(in_.AcceptReplaceMode(defaultMode_))};
  Close();
  // The pointers are set only now, because `fields` can move its strings while it grows, and
  // pointers to short strings would then become invalid.
  for (size_t i = 0; i < columns.size(); ++i) columns[i].field = TextOrNull(fields[i]);
  SendCode(TF_PROPERTY_HITLIST, columns.data(), word.Pack());
}

void From_TMF31::HandlePartition(CodeWord) {
  const std::string level = in_.Expect(kColon).ReadName();
  // Without an explicit mode, this code uses FLTDEF_DEFAULT and not the filter's own default mode.
  const uint32_t mode = in_.AcceptReplaceMode(FLTDEF_DEFAULT);
  Close();
  SendCode(TF_DEFAULT_PARTITION, level.c_str(), mode);
}

void From_TMF31::Reconcile(CodeWord) {
  constexpr uint32_t kAllVersions = 7;
  if (const CodeWord kind = in_.Expect(kColon).ReadKeyword(); kind != "AP"_w)
    throw BadCode{kind == "SM"_w ? msg::kSmartMerge : msg::kBadParameter};
  // Without a number, the option applies to kAllVersions.
  const FLTRECONCILEOPTION option{kReconcileAppend,
                                  in_.AcceptBeforeNumber(kColon) ? in_.Count() : kAllVersions};
  const uint32_t mode = in_.AcceptReplaceMode(defaultMode_);
  Close();
  SendCode(TF_RECONCILE_OPTION, &option, mode);
}

// The text can stand inside the code itself or between the code and its end code. The first form
// is sent directly, and the second is read as a separate scope.
void From_TMF31::HandleInformation(CodeWord code) {
  // The qualifier is necessary, because inside the class kInformation means the enumerator of
  // Class.
  const auto sent = static_cast<TFCODE>(*FindValue(flat::kInformation, code));
  const uint32_t mode = in_.AcceptReplaceMode(defaultMode_);
  if (!in_.IsNext('>')) {
    const std::string text = ReadInlineText(in_);
    Close();
    if (SendCode(sent, nullptr, mode) != 0) return;
    WriteString(text);
    SendCode(TF_END_RESOURCE);
    return;
  }
  CloseAndEnterScope();
  const bool isAccepted = SendCode(sent, nullptr, mode) == 0;
  // The text must be read even if it is rejected, to find its end code. Output is disabled
  // meanwhile, and TF_ENABLE is sent as the end code to turn it on again.
  if (!isAccepted) SendCode(TF_DISABLE);
  ReadSubDocument(Scope::kInformationText, kInInformation, isAccepted ? TF_END_RESOURCE : TF_ENABLE);
}

void From_TMF31::HandleInformationEnd(CodeWord) {
  EndScope(Scope::kInformationText);
}

void From_TMF31::HandleTitle(CodeWord code) {
  const std::string text = code == "TP"_w
                               ? in_.Expect(kColon).ReadName()
                               : in_.Expect(kColon).ReadOptionalName(TagParameterReader::kAnyLength);
  // In files for version 3.1, the name of the object with the title page is followed by the name of its
  // handler. The handler isn't needed, so skip its name.
  if (code == "TP"_w && in_.AcceptCommaUnless({"RP"_w})) in_.ReadName();
  const uint32_t mode = in_.AcceptReplaceMode(code == "RE"_w ? FLTDEF_DEFAULT : defaultMode_);
  Close();
  SendCode(code == "TT"_w ? TF_TITLE : code == "TP"_w ? TF_TITLE_PAGE : TF_REV_DATE, text.c_str(), mode);
}

void From_TMF31::HandleWallpaper(CodeWord) {
  const std::string pane = in_.Expect(kColon).ReadOptionalName(), object = in_.Expect(kComma).ReadName();
  // Only the first character of the pane's name counts. For an empty name, this is the null
  // character.
  flt::WallpaperSettings word{.pane = pane[0]};
  if (in_.AcceptBeforeNumber(kComma)) word.value = static_cast<uint16_t>(in_.Count());
  word.mode = static_cast<uint8_t>(in_.AcceptReplaceMode(defaultMode_));
  Close();
  SendCode(TF_WALLPAPER, object.c_str(), word.Pack());
}

void From_TMF31::HandleHeader(CodeWord code) {
  const bool isHeader = code == "HE"_w;
  const uint32_t mode = in_.AcceptReplaceMode(defaultMode_);
  CloseAndEnterScope();
  if (SendCode(isHeader ? TF_HEADER : TF_FOOTER, nullptr, mode) == 0)
    return ReadSubDocument(Scope::kHeaderText, kInHeader, isHeader ? TF_END_HEADER : TF_END_FOOTER);
  // If the next filter rejects the header or footer, its source is skipped unread, including the
  // end code, so HandleHeaderEnd isn't called for it.
  SkipThrough({isHeader ? "</HE>" : "</FO>"});
}

void From_TMF31::HandleHeaderEnd(CodeWord) {
  EndScope(Scope::kHeaderText);
}

}  // namespace flat
