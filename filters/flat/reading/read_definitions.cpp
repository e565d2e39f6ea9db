// The codes that define styles, fields and objects, and that tell of the infobase itself.
#include <algorithm>
#include <cmath>

#include "filters/flat/flat.enu.h"
#include "filters/flat/reading/reader.h"
#include "filters/kit/strings.enu.h"

namespace flat {
namespace {

// Packs the major number into the high byte and the tenths into the low one: 3.1 becomes 31 tenths
// and then 0x0301. The limit of 255.9 keeps the major number within its byte.
uint16_t ReadVersion(Parameters& in) {
  const long tenths = std::lround(std::clamp(in.Number(), 0.0, 255.9) * 10);
  return static_cast<uint16_t>(tenths / 10 << 8 | tenths % 10);
}

// What stands inside the code, without the quotes around it and the line ends in it.
std::string ReadInlineText(Parameters& in) {
  in.Take(kColon);
  const bool isQuoted = in.IsNext('"');
  const std::string block = in.Block();
  std::string text;
  // Starts at 1 when quoted, to step over the opening quote.
  for (size_t i = isQuoted; i < block.size(); ++i) {
    // Of a doubled quote the second is kept; a single one ends the text. Looking one past the last
    // character is allowed, as a string ends in a zero there.
    if (isQuoted && block[i] == '"' && block[++i] != '"') break;
    if (static_cast<uint8_t>(block[i]) >= ' ') text += block[i];
  }
  return text;
}

}  // namespace

// Reads all the names before sending any, so a mistake in the list leaves nothing half sent.
void From_TMF31::Levels(Word) {
  std::vector<std::string> names{in_.Expect(kColon).Name()};
  while (in_.Take(kSeparator)) names.push_back(in_.Name());
  Close();
  for (const std::string& name : names) {
    const int32_t answer = SendCode(TF_ADD_LEVEL, name.c_str());
    // When the receiver refuses a level or does not handle the code, the rest of the list and its
    // end are not sent.
    if (answer < 0 || answer == TFERR_NOT_HANDLED) return;
  }
  SendCode(TF_END_LIST);
}

void From_TMF31::ParagraphStyle(Word code) {
  const std::string name = in_.Expect(kColon).Name();
  Formats formats;
  // For a level, a comma without a known code behind it introduces the name of the next level.
  // With a known code the comma belongs to the list of formats.
  if (code == "LE"_w && !FindCode(in_.PeekWord(kComma)) && in_.Take(kComma)) {
    formats.nextKind = FLTNEXT_LEVEL;
    formats.nextName = in_.Name();
  }
  // What was read so far goes in as the starting value, so the next level survives.
  formats = ReadList(kCharacter | kParagraph, formats);
  Close();
  // Needs a variable of its own, since the definition only points to it and must stay valid until
  // it is sent.
  const tagTAVPARA para = formats.GetPara();
  const tagFLTCHARPARADEF definition{.mode = formats.mode,
                                     .id = PointerTo(formats.id),
                                     .charFormat = &formats.character,
                                     .paraFormat = &para,
                                     .nextKind = formats.nextKind,
                                     .nextName = TextOrNull(formats.nextName)};
  SendCode(code == "LE"_w ? TF_DEFINE_LEVEL_STYLE : TF_DEFINE_PARA_STYLE, name.c_str(), &definition);
}

void From_TMF31::CharacterStyle(Word code) {
  constexpr Meaning kKinds[] = {{"CS"_w, TF_DEFINE_CHAR_STYLE}, {"LK"_w, TF_DEFINE_LINK_STYLE}};
  const std::string name = in_.Expect(kColon).Name();
  // A pen has a code of its own; the other styles name their kind behind the comma.
  const auto sent = code == "PD"_w ? TF_DEFINE_PEN : static_cast<TFCODE>(in_.Expect(kComma).Keyword(kKinds));
  const Formats formats = ReadList(kCharacter);
  Close();
  const tagFLTCHARDEF definition{
      .mode = formats.mode, .id = PointerTo(formats.id), .charFormat = &formats.character};
  SendCode(sent, name.c_str(), &definition);
}

// Without IX the usual options apply, or words alone when EX is there. With IX only the listed
// options count, and EX before or among them is reported and has no effect.
uint32_t From_TMF31::ReadIndexOptions(uint32_t type) {
  const bool isExclusive = in_.Take(kComma, "EX"_w);
  if (!in_.Take(kSeparator, "IX"_w)) return isExclusive ? kIndexWords : kUsualIndexOptions;
  if (isExclusive) Report(msg::kExclusiveWithOptions);
  uint32_t options = 0;
  while (true) {
    if (const auto option = in_.Take(kSeparator, kIndexOptions)) {
      options |= *option;
    } else if (in_.Take(kSeparator, "PE"_w)) {
      Report(msg::kPhraseOption);
    } else if (in_.Take(kSeparator, "EX"_w)) {
      Report(msg::kExclusiveWithOptions);
    } else if (!in_.Take(kSeparator, "NO"_w)) {
      break;
    }
  }
  constexpr uint32_t kBoth = kIndexWords | kIndexValue;
  // Words and value exist only for text fields, and there only one of them: with both given, the
  // value stays.
  if (type != kTextField) return options & ~kBoth;
  if ((options & kBoth) != kBoth) return options;
  Report(msg::kWordsAndValue);
  return options & ~kIndexWords;
}

void From_TMF31::Field(Word) {
  const std::string name = in_.Expect(kColon).Name();
  std::optional<uint32_t> type = in_.Take(kComma, kFieldTypes);
  // UR gives the type as a number in place of a word.
  if (!type && in_.Take(kComma, "UR"_w)) type = in_.Expect(kColon).Count();
  if (!type) throw BadCode{in_.IsNext(',') ? msg::kBadFieldType : msg::kCommaExpected};

  std::string picture;
  // The picture may stand before or after the index options, so this runs twice and the first one
  // found counts. A comma with a word behind it is left alone, because it starts an option or a
  // format.
  const auto readPicture = [&] {
    if (picture.empty() && !in_.PeekWord(kComma) && in_.Take(kComma)) {
      if (!in_.IsNext('"')) throw BadCode{msg::kBadParameter};
      picture = in_.NameOrNone();
    }
  };
  readPicture();
  const uint32_t indexOptions = ReadIndexOptions(*type);
  readPicture();
  const Formats formats = ReadList(kCharacter);
  Close();
  const tagFLTFIELDDEF definition{.mode = formats.mode,
                                  .id = PointerTo(formats.id),
                                  .charFormat = &formats.character,
                                  .type = *type,
                                  .indexOptions = indexOptions,
                                  .picture = TextOrNull(picture)};
  SendCode(TF_DEFINE_FIELD, name.c_str(), &definition);
}

// The definition is the code that stands as far behind the question.
void From_TMF31::DefineObject(TFCODE question, const void* name, const FileName& file,
                              FLTOBJECTDEF definition) {
  // The definition points into this string, so it must live until the last code is sent.
  const std::string path = FindFile(file.written);
  definition.file = path.c_str();
  // The name of a temporary object file is not passed on as the original.
  if (!flt::IsTempFileObjName(file.name)) definition.originalFile = file.name.c_str();
  SendProgress();
  // Asks first whether the object is wanted. Any answer but 0 ends it, and the file is then not
  // noted as taken.
  if (!MayTake(path) || SendCode(question, name, &definition) != 0) return;
  NoteTaken(path);
  SendCode(static_cast<TFCODE>(question - TF_OK_BRIXA_OBJECT + TF_DEFINE_BRIXA_OBJECT), name, &definition);
}

void From_TMF31::Object(Word) {
  in_.Expect(kColon);
  // The kind is optional and counts only with a colon directly behind its two letters; otherwise
  // these belong to the name.
  const Word kind = in_.PeekWord() && in_.source->Peek(2) == ':' ? in_.Keyword() : kNoWord;
  if (kind) in_.Expect(kColon);
  const std::string name = in_.Name();
  if (kind == "IP"_w) return Property(name);

  FLTOBJECTDEF definition{.mode = usualMode_};
  in_.Expect(kComma);
  if (kind == "OL"_w) definition.version = ReadVersion(in_);
  // The second parameter depends on the kind: the version for OL, read above, a class that must be
  // there for CL, and otherwise a handler that may be empty.
  const std::string second = kind == "OL"_w ? "" : kind == "CL"_w ? in_.Name() : in_.NameOrNone();
  const FileName file = in_.Expect(kComma).File();
  // No kind, or one not known here, means the older form.
  const bool isOlder = kind != "FO"_w && kind != "OL"_w && kind != "DL"_w && kind != "CL"_w;
  std::optional<tagTAVID> id;
  std::string format;
  // Takes the options in any order until the code ends or something unknown comes, which is left
  // for Close.
  while (!in_.IsNext('>')) {
    constexpr Meaning kFlags[] = {{"LI"_w, FLTOBJECT_LINKED}, {"IC"_w, FLTOBJECT_ICONIC}, {"CP"_w, 0}};
    if (const auto flag = in_.Take(kComma, kFlags)) {
      definition.flags |= *flag;
    } else if (in_.Take(kSeparator, "RP"_w)) {
      definition.mode = in_.ReplaceMode();
    } else if (in_.Take(kSeparator, "ID"_w)) {
      id = in_.Id();
    } else if ((isOlder || kind == "FO"_w) && in_.Take(kComma)) {
      // Has to be the last test: a bare comma would otherwise swallow the one in front of an
      // option.
      format = in_.Name();
    } else {
      break;
    }
  }
  Close();
  definition.id = PointerTo(id);
  // The format of an older object is read in any case but passed on only if the receiver takes
  // such objects.
  if (!isOlder || takesOlderObjects_) definition.format = TextOrNull(format);
  if (kind != "CL"_w) definition.handler = TextOrNull(second);

  const FLTOBJECTNAME classAndName{.className = kind == "DL"_w ? kDataClass : second.c_str(),
                                   .name = name.c_str()};
  if (kind == "DL"_w || kind == "CL"_w)
    return DefineObject(TF_OK_CLASS_OBJECT, &classAndName, file, definition);
  const TFCODE question = kind == "OL"_w       ? TF_OK_OLE_OBJECT
                          : takesOlderObjects_ ? TF_OK_31_OBJECT
                                               : TF_OK_BRIXA_OBJECT;
  DefineObject(question, name.c_str(), file, definition);
}

// Sends the content of the file itself, not its path.
void From_TMF31::Property(const std::string& name) {
  const std::string path = FindFile(in_.Expect(kComma).File().written);
  const uint32_t mode = in_.TakeReplaceMode(usualMode_);
  // An id is accepted here but not used.
  in_.TakeId();
  Close();
  SendProgress();
  if (!MayTake(path)) return;
  platform::CFile file;
  int error = file.TryOpen(platform::kOpenShared, path);
  std::string bytes;
  // The length is sent in 32 bits, so a larger file counts as one that cannot be opened.
  if (!error && file.GetSize() > UINT32_MAX) error = platform::kAccessDenied;
  if (!error) bytes.resize(file.GetSize());
  // Reading fewer bytes than expected is an error even when the system reports none.
  if (!error && file.ReadAt(0, bytes.data(), bytes.size()) != bytes.size())
    error = file.SystemError() ? file.SystemError() : platform::kAccessDenied;
  if (error) {
    const bool isMissing = error == platform::kFileNotFound || error == platform::kPathNotFound;
    return Report(isMissing ? msg::kFileNotFound : msg::kCannotOpenForReading, in_.source->Tell(),
                  {path, error});
  }
  NoteTaken(path);
  const FLTPROPERTYDEF definition{
      .mode = mode, .data = bytes.data(), .length = static_cast<uint32_t>(bytes.size())};
  SendCode(TF_DEFINE_PROPERTY, name.c_str(), &definition);
}

// A template is sent as an object of a fixed class and so goes through the same question and
// answer as other objects.
void From_TMF31::QueryTemplate(Word) {
  const std::string name = in_.Expect(kColon).Name();
  const FileName file = in_.Expect(kComma).File();
  const uint32_t mode = in_.TakeReplaceMode(usualMode_);
  const std::optional<tagTAVID> id = in_.TakeId();
  Close();
  const FLTOBJECTNAME classAndName{.className = kTemplateClass, .name = name.c_str()};
  DefineObject(TF_OK_CLASS_OBJECT, &classAndName, file, {.mode = mode, .id = PointerTo(id)});
}

// The kind, and the colon behind it.
uint32_t From_TMF31::ReadItemKind(Word code) {
  // Items given by number or by ID, for XX by RD, are refused before any kind is read.
  if (in_.TakeBeforeNumber(kColon) || in_.Take(kColon, code == "XX"_w ? "RD"_w : "ID"_w))
    throw BadCode{msg::kNotSupported};
  uint32_t kind;
  // Without OD the kind is an ordinary word. Behind OD it must be a kind of object; if none is
  // named, XX means a class object and the other codes fail. A missing word compares as less than
  // any kind.
  if (!in_.Take(kColon, "OD"_w)) {
    kind = in_.Expect(kColon).Keyword(kItemKinds);
  } else if (ValueOf(kItemKinds, in_.PeekWord(kColon)) >= kFirstObjectKind) {
    kind = *in_.Take(kColon, kItemKinds);
  } else if (code == "XX"_w) {
    kind = kClassObjectKind;
  } else {
    throw BadCode{msg::kBadParameter};
  }
  in_.Expect(kColon);
  return kind;
}

void From_TMF31::RemoveOrRename(Word code) {
  const uint32_t kind = ReadItemKind(code);
  const bool renames = code == "RN"_w;
  const std::string name = in_.Name();
  const std::string className = kind == kClassObjectKind ? in_.Expect(kComma).Name() : "";
  const std::string newName = renames ? in_.Expect(kComma).Name() : "";
  Close();
  const FLTOBJECTNAME classAndName{.className = className.c_str(), .name = name.c_str()};
  // The code is found by adding the kind, so the codes for renaming and for removing must both
  // follow the order of the kinds. A class object is named by class and name together, the others
  // by the name alone.
  SendCode(static_cast<TFCODE>((renames ? TF_RENAME_LEVEL : TF_REMOVE_LEVEL) + kind),
           kind == kClassObjectKind ? static_cast<const void*>(&classAndName) : name.c_str(),
           TextOrNull(newName));
}

void From_TMF31::Font(Word) {
  constexpr int32_t kTenPoints = 200;
  const Formats formats = ReadList(kCharacter);
  const tagTAVCHARA& font = formats.character;
  // The font is the one thing that must be there; without a size it gets ten points, which are 200
  // twips.
  if (!(font.mask & TAVCHAR_FONT)) throw BadCode{msg::kNotValidWithin};
  Close();
  const flt::FontWord word{static_cast<uint16_t>(font.mask & TAVCHAR_SIZE ? font.fontSize : kTenPoints),
                           font.charSet, static_cast<uint8_t>(formats.mode), font.fontFamily};
  SendCode(TF_PROPERTY_TAV_FONT, font.fontName, word.Pack());
}

void From_TMF31::HitList(Word) {
  constexpr size_t kMostColumns = 64;
  constexpr uint32_t kUsualWidth = 100;
  std::vector<FLTHITLISTCOLUMN> columns;
  std::vector<std::string> fields;
  while (const auto kind = in_.Take(kSeparator, kColumnKinds)) {
    std::string field = kind == FLTHITLIST_FIELD ? in_.Expect(kColon).Name() : "";
    // Counts as a width only when a number follows the separator; otherwise the separator is left
    // for the next column.
    const uint32_t width = in_.TakeBeforeNumber(kSeparator) ? in_.Count() : kUsualWidth;
    // Columns beyond 64 are still read, so the code can be closed, but they are dropped.
    if (columns.size() == kMostColumns) continue;
    columns.push_back({.width = width, .kind = *kind});
    fields.push_back(std::move(field));
  }
  if (columns.empty()) throw BadCode{msg::kBadParameter};
  const flt::HitListWord word{static_cast<uint16_t>(columns.size()),
                              static_cast<uint16_t>(in_.TakeReplaceMode(usualMode_))};
  Close();
  // Set only now, because a growing vector moves its strings and earlier pointers to short ones
  // would be lost.
  for (size_t i = 0; i < columns.size(); ++i) columns[i].field = TextOrNull(fields[i]);
  SendCode(TF_PROPERTY_HITLIST, columns.data(), word.Pack());
}

void From_TMF31::Partition(Word) {
  const std::string level = in_.Expect(kColon).Name();
  const uint32_t mode = in_.TakeReplaceMode(FLTDEF_DEFAULT);
  Close();
  SendCode(TF_DEFAULT_PARTITION, level.c_str(), mode);
}

void From_TMF31::Reconcile(Word) {
  constexpr uint32_t kAllVersions = 7;
  // Appending is the only option accepted; SM gets a message of its own.
  if (const Word kind = in_.Expect(kColon).Keyword(); kind != "AP"_w)
    throw BadCode{kind == "SM"_w ? msg::kSmartMerge : msg::kBadParameter};
  // Without a number the option covers all versions.
  const FLTRECONCILEOPTION option{kReconcileAppend,
                                  in_.TakeBeforeNumber(kColon) ? in_.Count() : kAllVersions};
  const uint32_t mode = in_.TakeReplaceMode(usualMode_);
  Close();
  SendCode(TF_RECONCILE_OPTION, &option, mode);
}

// The text stands either inside the code or behind it up to the end code. The first form is sent
// at once, the second is read as a document of its own.
void From_TMF31::Information(Word code) {
  const auto sent = static_cast<TFCODE>(*ValueOf(flat::kInformation, code));
  const uint32_t mode = in_.TakeReplaceMode(usualMode_);
  if (!in_.IsNext('>')) {
    const std::string text = ReadInlineText(in_);
    Close();
    if (SendCode(sent, nullptr, mode) != 0) return;
    WriteString(text);
    SendCode(TF_END_RESOURCE);
    return;
  }
  CloseAndNest();
  const bool isTaken = SendCode(sent, nullptr, mode) == 0;
  // If the receiver declines, the text must still be read to find its end, so output is switched
  // off before it and on again by the closing code.
  if (!isTaken) SendCode(TF_DISABLE);
  ReadSubDocument(Level::kInformationText, kInInformation, isTaken ? TF_END_RESOURCE : TF_ENABLE);
}

void From_TMF31::EndInformation(Word) {
  EndLevel(Level::kInformationText);
}

void From_TMF31::Title(Word code) {
  const std::string text =
      code == "TP"_w ? in_.Expect(kColon).Name() : in_.Expect(kColon).NameOrNone(Parameters::kAnyLength);
  if (code == "TP"_w && in_.TakeCommaUnless({"RP"_w})) in_.Name();  // an older object's handler
  const uint32_t mode = in_.TakeReplaceMode(code == "RE"_w ? FLTDEF_DEFAULT : usualMode_);
  Close();
  SendCode(code == "TT"_w ? TF_TITLE : code == "TP"_w ? TF_TITLE_PAGE : TF_REV_DATE, text.c_str(), mode);
}

void From_TMF31::Wallpaper(Word) {
  const std::string pane = in_.Expect(kColon).NameOrNone(), object = in_.Expect(kComma).Name();
  // Only the first character of the pane counts; an empty one gives a zero.
  flt::WallpaperWord word{.pane = pane[0]};
  if (in_.TakeBeforeNumber(kComma)) word.value = static_cast<uint16_t>(in_.Count());
  word.mode = static_cast<uint8_t>(in_.TakeReplaceMode(usualMode_));
  Close();
  SendCode(TF_WALLPAPER, object.c_str(), word.Pack());
}

void From_TMF31::Header(Word code) {
  const bool isHeader = code == "HE"_w;
  const uint32_t mode = in_.TakeReplaceMode(usualMode_);
  CloseAndNest();
  // A declined header is skipped up to its end code without being read, unlike declined
  // information.
  if (SendCode(isHeader ? TF_HEADER : TF_FOOTER, nullptr, mode) == 0)
    return ReadSubDocument(Level::kHeaderText, kInHeader, isHeader ? TF_END_HEADER : TF_END_FOOTER);
  SkipThrough({isHeader ? "</HE>" : "</FO>"});
}

void From_TMF31::EndHeader(Word) {
  EndLevel(Level::kHeaderText);
}

}  // namespace flat
