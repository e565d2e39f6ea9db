// Writes the definition file and the objects' files.
#include <utility>

#include "filters/flat_file/flat.enu.h"
#include "filters/flat_file/writing/export_filter.h"
#include "platform/code_page.h"
#include "platform/file.h"
#include "platform/path.h"

namespace flat {
namespace {

using flt::Code;
using flt::ToStringView;

// DefineProperty returns this if the property's own file can't be opened. Errors from closing the
// file are passed on unchanged instead.
constexpr int32_t kPropertyNotWritten = 111;
// Stands in for the name of a style definition without data, and for the next level that version
// 3.1 expects when a level names none.
constexpr char kNormalLevel[] = "Normal Level";

// Returns the name of an object's handler in version 3.1. In that version, the handler "Picture" is called
// "Metafile", because it supports no other pictures.
std::string_view GetHandlerForVersion31(const char* handler) {
  return ToStringView(handler) == "Picture" ? "Metafile" : ToStringView(handler);
}

// Only the first letter of the pane counts, in either case. A letter that matches none of the four
// names leaves "DOC". Pane 'h', name Sky and value 2 give "HIT,Sky,2"; with value 0, the last
// comma and number are omitted.
std::string FormatWallpaper(const Code& code) {
  const flt::WallpaperSettings word = flt::WallpaperSettings::Unpack(code.number);
  std::string pane = "DOC";
  for (const char* name : {"TOC", "REF", "HIT", "OBJ"})
    if (name[0] == platform::ToUpper(word.pane)) pane = name;
  return pane + ',' + FormatName(code.Name()) + (word.value ? ',' + std::to_string(word.value) : "");
}

}  // namespace

// Returns 0 also for some definitions that the chosen version can't express, so that they are
// dropped silently, while TFERR_NOT_HANDLED tells the caller that nothing was done with the code.
int32_t ToTMF::WriteDefinition(const Code& code) {
  if (code.code == TF_WALLPAPER)
    return isVersion31_ ? TFERR_NOT_HANDLED
                        : WriteInfobaseProperty("WP"_w, FormatWallpaper(code),
                                                flt::WallpaperSettings::Unpack(code.number).mode);
  if (code.code == TF_31_TITLE_PAGE) {
    const auto& object = *code.DataAs<FLTOBJECTNAME>();
    return isVersion31_ ? WriteInfobaseProperty("TP"_w,
                                                FormatName(ToStringView(object.name)) + ',' +
                                                    FormatName(GetHandlerForVersion31(object.className)),
                                                0)
                        : TFERR_NOT_HANDLED;
  }
  // The two codes above become infobase properties, so they work without a definition file.
  // Everything below depends on this check.
  if (!hasDefinitions_) return TFERR_NOT_HANDLED;
  // This and the next two range checks rely on the numeric order of the codes. A code inserted
  // within a range is sent to that range's function and doesn't reach the switch.
  if (code.code >= TF_OK_BRIXA_OBJECT && code.code <= TF_OK_CLASS_OBJECT) return ChooseObjectFile(code);
  if (code.code >= TF_DEFINE_BRIXA_OBJECT && code.code <= TF_DEFINE_CLASS_OBJECT) return DefineObject(code);
  if (code.code >= TF_RENAME_LEVEL && code.code <= TF_REMOVE_CLASS_OBJECT)
    return WriteRenameOrRemoveCode(code);

  switch (code.code) {
    case TF_ADD_LEVEL:
      WriteBanner(definitions_, msg::kLevelsBanner);
      // The list stays open between calls: Book and then Chapter give "<LN:Book,Chapter".
      // EndLevelList adds the ">", either at TF_END_LIST or before the next definition.
      definitions_.out << (std::exchange(isLevelListOpen_, true) ? "," : "<LN:") << FormatName(code.Name());
      return 0;
    case TF_END_LIST:
      EndLevelList();
      return 0;
    case TF_DEFINE_LEVEL_STYLE:
    case TF_DEFINE_PARA_STYLE:
      return DefineParagraphStyle(code);
    case TF_DEFINE_CHAR_STYLE:
      return DefineCharacterStyle(msg::kCharStylesBanner, "<ST:" + FormatName(code.Name()) + ",CS",
                                  code.StyleDefinition());
    case TF_DEFINE_LINK_STYLE:
      return DefineCharacterStyle(msg::kLinkStylesBanner, "<ST:" + FormatName(code.Name()) + ",LK",
                                  code.StyleDefinition());
    case TF_DEFINE_PEN:
      return DefineCharacterStyle(msg::kPensBanner, "<PD:" + FormatName(code.Name()), code.StyleDefinition());
    case TF_DEFINE_FIELD:
      return DefineField(code);
    case TF_DEFINE_GROUP:
      return isVersion31_
                 ? 0
                 : WriteDefinitionCode(msg::kGroupsBanner, "<GR:" + FormatName(code.Name()) +
                                                               FormatOptionalId(code.NumberAs<tagTAVID>()));
    case TF_DEFAULT_PARTITION:
      return isVersion31_ ? 0
                          : WriteDefinitionCode(
                                {}, "<PR:" + FormatName(code.Name()) + formatter_.FormatMode(code.number));
    case TF_RECONCILE_OPTION: {
      const auto& option = *code.DataAs<FLTRECONCILEOPTION>();
      // A style sheet leaves this option to the caller, whereas other kinds than kReconcileAppend
      // count as done without being written.
      if (isStyleSheet_ || option.kind != kReconcileAppend) return isStyleSheet_ ? TFERR_NOT_HANDLED : 0;
      // Version 3.1 gets no number after AP. For other versions, a value of 3 gives "<RC:AP:3".
      return WriteDefinitionCode(msg::kInformationBanner,
                                 "<RC:AP" + (isVersion31_ ? "" : ':' + std::to_string(option.value)) +
                                     formatter_.FormatMode(code.number));
    }
    case TF_DEFINE_PROPERTY:
      return DefineProperty(code);
    case TF_PROPERTY_HITLIST:
      return DefineHitList(code);
    case TF_PROPERTY_TAV_FONT:
      return DefineFont(code);
    // Each code that no branch above has claimed is written as "<DI:" with its name, so a new kind
    // of definition needs a case of its own.
    default:
      return WriteDefinitionCode({}, "<DI:" + FormatName(code.Name()));
  }
}

// Writes a code to the definition file. The caller must omit the final ">", which this function adds.
int32_t ToTMF::WriteDefinitionCode(std::optional<uint32_t> bannerTextId, const std::string& code) {
  // This check comes before any output, so a refused code leaves an open level list and the
  // banners as they were.
  if (contents_.back().isQuoted) return TFERR_REFUSED;
  // The level list still lacks its ">" here. Without this call, the banner and the new code would
  // end up inside the list.
  EndLevelList();
  if (bannerTextId) WriteBanner(definitions_, *bannerTextId);
  definitions_.out << code << '>' << kLineEnd;
  return 0;
}

void ToTMF::EndLevelList() {
  // Clearing the flag in the same step makes repeated calls harmless: the second one writes
  // nothing.
  if (std::exchange(isLevelListOpen_, false)) definitions_.out << '>' << kLineEnd;
}

// Shared by character styles, link styles, pens, fields and default fonts. `codeStart` is the
// beginning of a code without its ">", to which the format, mode and ID are added in this order.
// Without a character format, only the mode and ID follow.
int32_t ToTMF::DefineCharacterStyle(uint32_t bannerTextId, const std::string& codeStart,
                                    const tagFLTCHARPARADEF& definition) {
  const std::string format = definition.charFormat
                                 ? formatter_.FormatCharacterFormat(*definition.charFormat, formatter_.List())
                                 : "";
  return WriteDefinitionCode(bannerTextId, codeStart + format + formatter_.FormatMode(definition.mode) +
                                               FormatOptionalId(definition.id, "; "));
}

int32_t ToTMF::DefineParagraphStyle(const Code& code) {
  const bool isLevel = code.code == TF_DEFINE_LEVEL_STYLE;
  const tagFLTCHARPARADEF definition = code.StyleDefinition();
  // A next kind counts only together with a name. Without one, no next style is written, whatever
  // the kind says.
  const CodeWord next =
      ToStringView(definition.nextName).empty() ? kNoWord : FindWord(kNextKinds, definition.nextKind);
  std::string text = (isLevel ? "<LE:" : "<PA:") + FormatName(code.data ? code.Name() : kNormalLevel);
  // Version 3.1 takes the next level by position, so a level needs one even if a paragraph style
  // or nothing follows it. Chapter followed by the level Section gives "<LE:Chapter,Section"
  // there, but "<LE:Chapter; NL:Section" in other versions. For paragraph styles, version 3.1 gets
  // no next style.
  if (isVersion31_ && isLevel) text += ',' + FormatName(next == "NL"_w ? definition.nextName : kNormalLevel);
  if (!isVersion31_ && next) text += "; " + GetLetters(next) + ':' + FormatName(definition.nextName);
  // Unlike DefineCharacterStyle, this leaves out attributes with default values, here and in the
  // paragraph format.
  if (definition.charFormat)
    text += formatter_.FormatCharacterFormat(*definition.charFormat, formatter_.List(false));
  if (definition.paraFormat)
    text += formatter_.FormatParagraphFormat(*definition.paraFormat, formatter_.List(false));
  return WriteDefinitionCode(
      isLevel ? msg::kLevelsBanner : msg::kParaStylesBanner,
      text + formatter_.FormatMode(definition.mode) + FormatOptionalId(definition.id, "; "));
}

int32_t ToTMF::DefineField(const Code& code) {
  const tagFLTFIELDDEF field = code.FieldDefinition();
  // The size is read from the caller's structure, not from the copy. If it differs or the type is
  // 0, the type and index options are ignored and a text field with default options is defined.
  const bool isWhole = code.NumberAs<tagFLTFIELDDEF>()->size == sizeof field && field.type != 0;
  const uint32_t type = isWhole ? field.type : kTextField,
                 options = isWhole ? field.indexOptions : kDefaultIndexOptions;
  const CodeWord typeWord = FindWord(kFieldTypes, type);
  // Fields named Note or Popup, in any case, are skipped and reported as done. So are types
  // without a word in version 3.1. Other versions write such a type as a number, for example
  // "UR:900" for 900.
  if (platform::EqualNoCase(code.Name(), "Note") || platform::EqualNoCase(code.Name(), "Popup") ||
      (isVersion31_ && !typeWord))
    return 0;

  std::string text = "<FE:" + FormatName(code.Name()) + ',' +
                     (typeWord ? GetLetters(typeWord) : "UR:" + std::to_string(type));
  if (type != kTextField && !ToStringView(field.picture).empty())
    text += ',' + MarkupTagFormatter::Quote(field.picture);
  std::string list;
  for (const auto& [word, bit] : kIndexOptions)
    if (options & bit) list += (list.empty() ? "" : ",") + GetLetters(word);
  // An empty list would look like a missing value, so a field without index options says NO
  // explicitly.
  if (list.empty()) list = "NO";
  if (options != kDefaultIndexOptions) {
    // Default options need no code. Version 3.1 can express just one other choice, exactly
    // kIndexWords, as ",EX". For other combinations the loss is logged, and the field is still
    // defined without them.
    if (!isVersion31_ || options == kIndexWords) {
      text += isVersion31_ ? ",EX" : ",IX:" + list;
    } else {
      FltLogMessage(msg::kIndexOptionsLost, {list});
    }
  }
  return DefineCharacterStyle(msg::kFieldsBanner, text,
                              {.mode = field.mode, .id = field.id, .charFormat = field.charFormat});
}

// The font arrives packed in the code's number, with its name as data. It is turned into a
// temporary character format, which needs to live only until DefineCharacterStyle returns.
int32_t ToTMF::DefineFont(const Code& code) {
  if (isVersion31_ || code.Name().empty()) return 0;
  const flt::FontAttributes word = flt::FontAttributes::Unpack(code.number);
  flt::CFltChar format;
  format.setFont(code.Name(), word.family, word.charSet);
  format.setPoints(word.points);
  return DefineCharacterStyle(msg::kPropertiesBanner, "<DF", {.mode = word.mode, .charFormat = &format});
}

int32_t ToTMF::DefineHitList(const Code& code) {
  const flt::HitListSettings word = flt::HitListSettings::Unpack(code.number);
  std::string columns;
  // The data must hold at least `word.count` columns, because the span trusts this number.
  for (const FLTHITLISTCOLUMN& column : std::span(code.DataAs<FLTHITLISTCOLUMN>(), word.count)) {
    const CodeWord kind = FindWord(kColumnKinds, column.kind);
    // Skips columns of unknown kind and field columns without a field name. The separator depends
    // on the text so far, so a skipped column leaves no gap. A field Title of width 200 gives
    // "FD:Title,200".
    if (!kind || (kind == "FD"_w && ToStringView(column.field).empty())) continue;
    columns += (columns.empty() ? "" : "; ") + GetLetters(kind) + ':';
    columns += (kind == "FD"_w ? FormatName(column.field) + ',' : "") + std::to_string(column.width);
  }
  return columns.empty() ? 0
                         : WriteDefinitionCode(msg::kPropertiesBanner,
                                               "<HL: " + columns + formatter_.FormatMode(word.mode));
}

// The rename codes and the remove codes must list the kinds in the same order, since the distance
// from the first code of each group is used as the kind. Kinds below kVersion31ObjectKind have a
// plain name as data, the others an FLTOBJECTNAME.
int32_t ToTMF::WriteRenameOrRemoveCode(const Code& code) {
  const bool renames = code.code < TF_REMOVE_LEVEL;
  const uint32_t kind = code.code - (renames ? TF_RENAME_LEVEL : TF_REMOVE_LEVEL);
  std::string text = renames ? "<RN:" : "<XX:";
  if (kind >= kFirstObjectKind) text += "OD:";
  if (kind != kVersion31ObjectKind) text += GetLetters(FindWord(kItemKinds, kind)) + ':';
  if (kind < kVersion31ObjectKind) {
    text += FormatName(code.Name());
  } else {
    text += FormatName(ToStringView(code.DataAs<FLTOBJECTNAME>()->name)) + ',' +
            FormatName(ToStringView(code.DataAs<FLTOBJECTNAME>()->className));
  }
  return WriteDefinitionCode({}, renames ? text + ',' + FormatName(code.SecondName()) : text);
}

int32_t ToTMF::ChooseObjectFile(const Code& query) {
  const bool isOfClass = query.code == TF_OK_CLASS_OBJECT;
  const std::string_view className =
      isOfClass && query.data ? ToStringView(query.DataAs<FLTOBJECTNAME>()->className) : "";
  // Version 3.1 accepts templates and its own object type; other versions accept everything except
  // that type.
  const bool isAccepted = isOfClass ? !isVersion31_ || className == kTemplateClass
                                    : isVersion31_ == (query.code == TF_OK_31_OBJECT);
  if (!isAccepted || isStyleSheet_) return TFERR_NOT_HANDLED;
  auto* object = query.NumberAs<FLTOBJECTDEF>();
  // A file that has been chosen already is kept.
  if (!object || !ToStringView(object->file).empty()) return 0;
  const bool isMetafile = query.code == TF_OK_31_OBJECT && ToStringView(object->handler) == "Picture";
  // The caller gets a pointer into `objectPath_`, so it must use the path before the next object
  // is chosen, which replaces the text.
  objectPath_ = objects_.Add(className, ToStringView(object->originalFile),
                             isMetafile ? "WMF" : ToStringView(object->type));
  object->file = objectPath_.c_str();
  if (isMetafile) object->format = "WMF";
  return 0;
}

// Files are first written to a temporary folder. With definitions in /tmp/x that belong in /out,
// "/tmp/x/a/b.wmf" becomes "/out/a/b.wmf". The slash in the comparison keeps "/tmp/x2/b.wmf" from
// matching; such paths are returned unchanged.
std::string ToTMF::GetFinalPath(std::string_view temporaryPath) const {
  const std::string written = platform::GetDir(definitions_.temporaryPath);
  return temporaryPath.starts_with(written + '/')
             ? platform::GetDir(definitions_.path).append(temporaryPath.substr(written.size()))
             : std::string(temporaryPath);
}

// Makes the path relative to the definition file if it lies in the same folder or below:
// "/out/a/b.wmf" becomes "a/b.wmf". Version 3.1 and `writesFullPaths_` keep the full path.
std::string ToTMF::FormatFilePath(std::string_view temporaryPath) const {
  const std::string path = GetFinalPath(temporaryPath), folder = platform::GetDir(definitions_.path) + '/';
  return FormatName(
      !writesFullPaths_ && !isVersion31_ && path.starts_with(folder) ? path.substr(folder.size()) : path);
}

int32_t ToTMF::DefineObject(const Code& code) {
  if (code.code == TF_DEFINE_31_OBJECT && !isVersion31_) return TFERR_NOT_HANDLED;
  const FLTOBJECTDEF& object = *code.NumberAs<FLTOBJECTDEF>();
  // Only class objects come with a structure of name and class. For the other codes, the data is
  // the name itself.
  const FLTOBJECTNAME full = code.code == TF_DEFINE_CLASS_OBJECT ? *code.DataAs<FLTOBJECTNAME>()
                                                                 : FLTOBJECTNAME{.name = code.DataAs<char>()};
  const std::string_view className = ToStringView(full.className);
  const std::string name = FormatName(ToStringView(full.name));

  std::string path(ToStringView(object.file));
  // A temporary file must be copied to a place of its own before the definition refers to it.
  // Files that `objects_` already contains, such as those from ChooseObjectFile, are in place.
  if (object.flags & FLTOBJECT_TEMPORARY && !objects_.Contains(path)) {
    const std::string permanentPath =
        objects_.Add(className, object.originalFile ? object.originalFile : path, ToStringView(object.type));
    if (const int error = flt::CopyFile(path, permanentPath, platform::kOpenReplace))
      return FailWithReason(TFERR_FILE, GetFinalPath(permanentPath) + ": " + FileErrorText(error));
    path = permanentPath;
  }
  if (code.code == TF_DEFINE_31_OBJECT) {
    const bool hasFormat = ToStringView(object.handler) != "Picture" && !ToStringView(object.format).empty();
    return WriteDefinitionCode(msg::kOlderObjectsBanner,
                               "<OD:" + name + ',' + FormatName(GetHandlerForVersion31(object.handler)) +
                                   ',' + FormatFilePath(path) +
                                   (hasFormat ? ',' + FormatName(object.format) : "") + ",CP");
  }

  // The file, flags, mode and ID end the code for all the object types below. Templates get
  // neither LI nor IC.
  std::string rest = ',' + FormatFilePath(path);
  if (className != kTemplateClass && object.flags & FLTOBJECT_LINKED) rest += ",LI";
  if (className != kTemplateClass && object.flags & FLTOBJECT_ICONIC) rest += ",IC";
  rest += formatter_.FormatMode(object.mode) + FormatOptionalId(object.id);
  const std::string handler = ',' + FormatName(ToStringView(object.handler));
  if (code.code == TF_DEFINE_BRIXA_OBJECT)
    return WriteDefinitionCode(msg::kObjectsBanner, "<OD:FO:" + name + handler + rest);
  // The version holds the minor number in its low byte: 0x0203 is written as ",2.3".
  if (code.code == TF_DEFINE_OLE_OBJECT)
    return WriteDefinitionCode(
        msg::kOleObjectsBanner,
        "<OD:OL:" + name + common::FormatPrintf(",%u.%u", {object.version >> 8, object.version & 0xFF}) +
            rest);
  if (className == kDataClass)
    return WriteDefinitionCode(msg::kDataBanner, "<OD:DL:" + name + handler + rest);
  if (className == kTemplateClass) return WriteDefinitionCode(msg::kTemplatesBanner, "<QT:" + name + rest);
  return WriteDefinitionCode({}, "<OD:CL:" + name + ',' + FormatName(className) + rest);
}

int32_t ToTMF::DefineProperty(const Code& code) {
  constexpr size_t kMaxKeptNameLength = 8;
  if (isStyleSheet_) return TFERR_NOT_HANDLED;
  const FLTPROPERTYDEF& property = *code.NumberAs<FLTPROPERTYDEF>();
  const std::string name(code.Name());
  const std::string path =
      objects_.Add(kPropertyClass, name.size() <= kMaxKeptNameLength ? name + ".IP" : "", "IP");
  flt::OutputFile file(*this);
  if (file.Open(path, GetFinalPath(path))) return kPropertyNotWritten;
  if (property.data) file << std::string_view(static_cast<const char*>(property.data), property.length);
  // The definition is written after the file is closed without error, so it doesn't refer to a
  // file that failed. A property without data still gets an empty file.
  if (const int32_t result = file.Close()) return result;
  return WriteDefinitionCode(
      msg::kPropertiesBanner,
      "<OD:IP:" + FormatName(name) + ',' + FormatFilePath(path) + formatter_.FormatMode(property.mode));
}

}  // namespace flat
