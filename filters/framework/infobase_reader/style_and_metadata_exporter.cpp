/*
 * Reads the levels, styles, fields, properties and objects of an infobase and sends them to a
 * writer as codes. SendDefinitions() runs the steps in a fixed order, in which names are sent
 * before the codes that refer to them. SendUnusedGroups() is a separate call, because it needs the
 * set of groups that were used. Lists of named items go through SendEachItem(), and stored
 * properties are checked for their size before they are decoded. A result of 0 from SendCode()
 * means that the writer accepted the code, and text with an end code follows only then.
 */
#include "filters/framework/infobase_reader/style_and_metadata_exporter.h"

#include <algorithm>

#include "common/byte_reader_and_writer.h"
#include "filters/framework/infobase/embedded_object_copying.h"
#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase_reader/formatted_text_exporter.h"
#include "platform/code_page.h"

namespace framework::infobase {
namespace {

constexpr char kSourceKind[] = "Infobase";
constexpr char kValidator[] = "Validate";
// The last letters of the wallpaper properties' names. SendWallpapers() reads one property for
// each letter, and SendOtherProperties() skips the same names, so a new letter affects both.
constexpr std::string_view kWallpaperPanes = "DHORT";

// The reader gets a pointer and a size, so `bytes` must stay alive and unchanged while it is in
// use.
common::ByteReader MakeByteReader(const std::string& bytes) {
  return common::ByteReader({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

tagTAVID ReadId(common::ByteReader& bytes) {
  // The braces matter: they guarantee that the four reads happen from left to right, which the
  // arguments of a function call don't.
  return {bytes.ReadU32(), bytes.ReadU32(), bytes.ReadU32(), bytes.ReadU32()};
}

bool IsLineEnd(char character) {
  return character == '\r' || character == '\n';
}

}  // namespace

void StyleAndMetadataExporter::SendDefinitions(Scope scope, const std::function<void()>& onBegin) {
  // Asked before the early return, so that the answer is set even if no definitions are sent.
  source_.acceptsVersion31Objects = source_.SendCode(TF_OK_31_OBJECT) == 0;
  if (!source_.options.sendsDefinitions) return;
  source_.SendCode(TF_WAYPOST_DATA, ToPointer<void>(FLTWAYPOST_INFOBASE), infobase_);
  const std::string& writer = source_.host.Session().toName;
  char locator[TAV_PATH_SIZE];
  // The location is sent only to a writer that has a name and isn't the validator. If it can't be
  // read, the code is left out without a message.
  if (!writer.empty() && !platform::EqualNoCase(writer, kValidator) &&
      Tav_GetUILA(infobase_, locator) == TAV_OK)
    source_.SendCode(TF_TAV_PATHNAME, kSourceKind, locator);
  onBegin();

  // Levels and styles are sent even if `allowsDefinitions` is false. The default partition names a
  // level, so it comes after them.
  SendLevels();
  if (source_.allowsDefinitions) SendDefaultPartition();
  SendStyles();
  if (source_.allowsDefinitions) {
    SendEachItem(Tav_CreateFieldIteratorA, Tav_GetFieldIDA,
                 [&](const char* name, const tagTAVID& id) { return SendField(name, id); });
    if (const auto option = properties_.Read(kReconcileProperty);
        option && option->size() == kReconcileSize) {
      common::ByteReader bytes = MakeByteReader(*option);
      const FLTRECONCILEOPTION block{bytes.ReadU32(), bytes.ReadU32()};
      source_.SendCode(TF_RECONCILE_OPTION, &block);
    }
    objects_.ExportTemplates();
  }
  // The caller's scope and the user's options must both ask for the information.
  const bool needsInformation = scope.information && source_.options.sendsInformation;
  if (needsInformation) SendInfobaseProperties();
  if (scope.allObjects) objects_.ExportAllObjects();
  if (needsInformation) SendTitlePage();
  // Wallpapers are sent only to writers that declined version 3.1 objects at the start.
  if (needsInformation && !source_.acceptsVersion31Objects) SendWallpapers();
  SendNamedPopups();
  if (scope.allObjects) objects_.ExportHypergraphics();
}

void StyleAndMetadataExporter::SendUnusedGroups(const IdSet& usedGroups) {
  SendEachItem(Tav_CreateGroupIteratorA, Tav_GetGroupIDA, [&](const char* name, const tagTAVID& id) {
    // Returning 0 for a used group skips it and goes on with the next one. A group that is missing
    // from the set by mistake would be defined here.
    return usedGroups.contains(id) ? 0 : source_.SendCode(TF_DEFINE_GROUP, name, &id);
  });
}

void StyleAndMetadataExporter::SendEachItem(
    CreateIterator createIterator, GetId getId,
    const std::function<int32_t(const char*, const tagTAVID&)>& send) {
  std::vector<std::string> names;
  // The names are collected before the first one is sent. The result isn't tested, so whatever
  // names the list holds after a failure are still sent.
  source_.HasRead(ListNames(infobase_, createIterator, &names));
  for (const std::string& name : names) {
    tagTAVID id;
    // An item whose ID can't be read is skipped, and the others still follow.
    if (!source_.HasRead(getId(infobase_, name.c_str(), &id))) continue;
    // Continue after TFERR_NOT_REDEFINED. It only means that the writer keeps its existing item with this
    // name.
    if (const int32_t result = send(name.c_str(), id); result != 0 && result != TFERR_NOT_REDEFINED) return;
  }
}

// Runs through the levels twice. The first pass announces the names as a list, and the second
// sends the definitions. A definition can name a level that comes later, as when 'Part' has
// nextName='Chapter', so all names must be known first. The result is ADD_LEVEL('Part')
// ADD_LEVEL('Chapter') END_LIST and then the definitions.
void StyleAndMetadataExporter::SendLevels() {
  bool hasList = false;
  SendEachItem(Tav_CreateLevelIteratorA, Tav_GetLevelIDA, [&](const char* name, const tagTAVID& id) {
    // The normal level has no ID and isn't added to the list. The second pass does send its
    // definition.
    if (IsNone(id)) return 0;
    const int32_t result = source_.SendCode(TF_ADD_LEVEL, name);
    // END_LIST is sent only if the writer accepted at least one level, since otherwise no list was
    // begun.
    hasList |= result == 0;
    return result;
  });
  if (hasList) source_.SendCode(TF_END_LIST);
  SendEachItem(Tav_CreateLevelIteratorA, Tav_GetLevelIDA, [&](const char* name, const tagTAVID& id) {
    const StyleDefinition level(Tav_ReadLevelA, infobase_, id);
    // A definition that can't be read is passed to HasRead() as a failure. The 0 lets the loop go
    // on with the next level.
    if (!source_.HasRead(level.GetDefinition() ? TAV_OK : TAV_FAILED)) return 0;
    // The normal level is sent without a name unless the options ask for it, because its name
    // depends on the language of the infobase.
    return source_.SendCode(TF_DEFINE_LEVEL_STYLE,
                            IsNone(id) && !source_.options.namesNormalLevel ? nullptr : name,
                            level.GetDefinition());
  });
}

void StyleAndMetadataExporter::SendDefaultPartition() {
  tagTAVID id{};
  // An infobase without a default partition is normal, so a failure here isn't passed to
  // HasRead().
  if (Tav_GetDefPartitionID(infobase_, &id) != TAV_OK || IsNone(id)) return;
  if (const ItemName level(Tav_GetLevelNameA, infobase_, id); level)
    source_.SendCode(TF_DEFAULT_PARTITION, level.Text());
}

void StyleAndMetadataExporter::SendStyles() {
  SendEachItem(Tav_CreateParaStyleIteratorA, Tav_GetParaStyleIDA, [&](const char* name, const tagTAVID& id) {
    const StyleDefinition style(Tav_ReadParaStyleA, infobase_, id);
    if (!source_.HasRead(style.GetDefinition() ? TAV_OK : TAV_FAILED)) return 0;
    return source_.SendCode(TF_DEFINE_PARA_STYLE, name, style.GetDefinition());
  });
  // Character styles, link styles and pens are all stored as character formats, so they differ
  // only in their code and in the functions that list and read them. Paragraph styles need the
  // larger StyleDefinition and are handled above.
  const auto sendAll = [&](TFCODE code, CreateIterator create, GetId getId, CharDefinition::Read read) {
    SendEachItem(create, getId, [&](const char* name, const tagTAVID& id) {
      const CharDefinition style(read, infobase_, id);
      if (!source_.HasRead(style.GetDefinition() ? TAV_OK : TAV_FAILED)) return 0;
      return source_.SendCode(code, name, style.GetDefinition());
    });
  };
  sendAll(TF_DEFINE_CHAR_STYLE, Tav_CreateCharStyleIteratorA, Tav_GetCharStyleIDA, Tav_ReadCharStyleA);
  sendAll(TF_DEFINE_LINK_STYLE, Tav_CreateLinkStyleIteratorA, Tav_GetLinkStyleIDA, Tav_ReadLinkStyleA);
  sendAll(TF_DEFINE_PEN, Tav_CreateHighlighterIteratorA, Tav_GetHighlighterIDA, Tav_ReadHighlighterA);
}

int32_t StyleAndMetadataExporter::SendField(const char* name, const tagTAVID& id) {
  auto format = flt::NewRecord<tagTAVCHARA>();
  char picture[kMaxFieldFormatSize] = "";
  // The block points to the two local variables, so it is valid only during this call.
  tagFLTFIELDDEF block{.charFormat = &format, .picture = picture};
  uint32_t pictureIndex = 0;
  if (!source_.HasRead(Tav_ReadFieldA(infobase_, &id, &format, &pictureIndex)) ||
      !source_.HasRead(Tav_GetFieldType(infobase_, &id, &block.type)) ||
      !source_.HasRead(Tav_GetFieldIndexOptions(infobase_, &id, &block.indexOptions)))
    return 0;
  // Text fields have no picture, so theirs stays empty. For other types, the picture with the
  // stored index is used, and if there is none, the first picture of the type. A date field with
  // index 2 thus gets picture 2, or picture 0 as a fallback.
  if (block.type != kTextField &&
      Tav_GetFieldPictureA(infobase_, block.type, pictureIndex, picture, nullptr) != TAV_OK)
    Tav_GetFieldPictureA(infobase_, block.type, 0, picture, nullptr);
  return source_.SendCode(TF_DEFINE_FIELD, name, &block);
}

void StyleAndMetadataExporter::SendInfobaseProperties() {
  uint32_t size = 0;
  // Reading the title can't tell a missing title from a failed read. The size is therefore
  // requested first, and only TAV_FAILED counts as a failure.
  const int32_t titleResult = Tav_GetPropertySizeA(infobase_, nullptr, 0, kTitleProperty, &size);
  source_.HasRead(titleResult == TAV_FAILED ? TAV_FAILED : TAV_OK);  // other results mean that there is no
                                                                     // title
  if (const auto title = properties_.ReadText(kTitleProperty); title && !title->empty())
    source_.SendCode(TF_TITLE, title->c_str());
  if (char date[TAV_NAME_SIZE];
      source_.options.sendsRevisionDate && Tav_GetRevDateA(infobase_, date) == TAV_OK)
    source_.SendCode(TF_REV_DATE, date);
  for (const auto& [code, property] : kInformationProperties) {
    const std::optional<std::string> text = properties_.Read(property);
    // A text that consists of zero bytes counts as empty. The code is sent last in this condition,
    // so no resource is opened for an empty text, and no text follows a code that the writer
    // rejected.
    if (!text || text->find_first_not_of('\0') == std::string::npos || source_.SendCode(code) != 0) continue;
    SendPlainText(*text);
    source_.SendCode(TF_END_RESOURCE, nullptr, code);
  }
  SendPageLayout(kHeaderObject, TF_HEADER, TF_END_HEADER);
  SendPageLayout(kFooterObject, TF_FOOTER, TF_END_FOOTER);
  // The title, the information texts, the header and the footer are sent in any case. The
  // remaining properties need a writer that may receive definitions.
  if (!source_.allowsDefinitions) return;
  SendHitList();
  SendFont();
  SendOtherProperties();
}

// Splits the text at control characters. For example, "a\r\n\tb" is sent as 'a', END_LINE, TAB,
// 'b'. Control characters other than tabs and line ends are dropped.
void StyleAndMetadataExporter::SendPlainText(std::string_view text) {
  while (!text.empty()) {
    // The comparison must be unsigned. Otherwise, accented letters from 0x80 could count as
    // negative and be dropped as control characters.
    const auto control = std::ranges::find_if(text, [](unsigned char character) { return character < ' '; });
    size_t length = static_cast<size_t>(control - text.begin());
    if (length > 0) {
      source_.SendCode(TF_TEXT, text.data(), length);
    } else if (IsLineEnd(text[0])) {
      source_.SendCode(TF_END_LINE);
      // Two different line end characters in a row are one line end, so "\r\n" gives one END_LINE,
      // but "\n\n" gives two and keeps the empty line.
      length = text.size() > 1 && IsLineEnd(text[1]) && text[1] != text[0] ? 2 : 1;
    } else {
      if (text[0] == '\t') source_.SendCode(TF_TAB);
      length = 1;
    }
    text.remove_prefix(length);
  }
}

void StyleAndMetadataExporter::SendHitList() {
  const std::string stored = properties_.Read(kHitListProperty).value_or("");
  // The value is an array of columns that each begin with their own size. The list is ignored if
  // its length isn't a multiple of this size or if the first column states another size.
  if (stored.empty() || stored.size() % kColumnSize != 0 || MakeByteReader(stored).ReadU32() != kColumnSize)
    return;
  // More than 65535 columns are cut off.
  const size_t count = std::min<size_t>(stored.size() / kColumnSize, UINT16_MAX);
  std::vector<FLTHITLISTCOLUMN> columns(count);
  // Keeps the names alive until the code is sent, because the columns only point to them. Both
  // vectors have their final size from the start, so nothing moves.
  std::vector<std::optional<ItemName>> fields(count);
  common::ByteReader bytes = MakeByteReader(stored);
  for (size_t i = 0; i < count; ++i) {
    // Skips the size of the column. Each pass must read exactly one column: three numbers and an
    // ID, or 28 bytes in all.
    bytes.ReadU32();
    columns[i].width = bytes.ReadU32();
    columns[i].kind = bytes.ReadU32();
    // The ID is read for columns of any kind, because the next column starts after it. Its name is
    // looked up only for field columns.
    const tagTAVID field = ReadId(bytes);
    if (columns[i].kind == FLTHITLIST_FIELD)
      columns[i].field = fields[i].emplace(Tav_GetFieldNameA, infobase_, field).Text();
  }
  source_.SendCode(TF_PROPERTY_HITLIST, columns.data(), count);
}

void StyleAndMetadataExporter::SendFont() {
  // Two bytes for the points, one for the character set and one for the family come before the
  // name. The initializers below read them in this order.
  constexpr size_t kNameOffset = 4;
  const std::string stored = properties_.Read(kFontProperty).value_or("");
  if (stored.size() < kNameOffset) return;
  common::ByteReader bytes = MakeByteReader(stored);
  const flt::FontAttributes word{
      .points = bytes.ReadU16(), .charSet = bytes.ReadU8(), .family = bytes.ReadU8()};
  source_.SendCode(TF_PROPERTY_TAV_FONT, stored.substr(kNameOffset, kMaxNameLength).c_str(), word.Pack());
}

// Sends the properties that the infobase's author has added. There are special codes for all other
// properties.
void StyleAndMetadataExporter::SendOtherProperties() {
  constexpr std::string_view kSent[] = {kTitleProperty, kTitlePageProperty, kReconcileProperty,
                                        kHitListProperty, kFontProperty};
  // Accepts "WPD" or "wpd", but not "WPX", which is sent as a property of the author.
  const auto isWallpaper = [](std::string_view name) {
    return name.size() == 3 && platform::EqualNoCase(name.substr(0, 2), "WP") &&
           kWallpaperPanes.find(platform::ToUpper(name[2])) != std::string_view::npos;
  };
  for (const std::string& name : properties_.ListNames()) {
    const auto isSameName = [&](std::string_view other) { return platform::EqualNoCase(name, other); };
    if (isWallpaper(name) || std::ranges::any_of(kSent, isSameName) ||
        std::ranges::any_of(kInformationProperties, isSameName, &InformationProperty::property))
      continue;
    const std::optional<std::string> value = properties_.Read(name.c_str());
    if (!value || value->empty()) continue;
    // The length is sent with the data, so zero bytes within a value are kept. The block points
    // into `value` and must not outlive it.
    const FLTPROPERTYDEF block{.data = value->data(), .length = static_cast<uint32_t>(value->size())};
    source_.SendCode(TF_DEFINE_PROPERTY, name.c_str(), &block);
  }
}

void StyleAndMetadataExporter::SendTitlePage() {
  const std::string stored = properties_.Read(kTitlePageProperty).value_or("");
  if (stored.size() < sizeof(tagTAVID)) return;
  common::ByteReader bytes = MakeByteReader(stored);
  const tagTAVID id = ReadId(bytes);
  // The object is exported first, so that the writer knows it before the title page refers to it
  // by name.
  const std::optional<ExportedObject> page = ExportObject(id);
  if (!page) return;
  if (page->kind == EmbeddedObjectExporter::Kind::kVersion31) {
    // Version 3.1 objects are identified by class and name together. The handler's name is kept in
    // a variable, because the block only points to it.
    const std::string handler = objects_.GetHandlerName(id);
    const FLTOBJECTNAME named{.className = handler.c_str(), .name = page->name.Text()};
    source_.SendCode(TF_31_TITLE_PAGE, &named);
  } else {
    source_.SendCode(TF_TITLE_PAGE, page->name.Text());
  }
}

void StyleAndMetadataExporter::SendWallpapers() {
  std::string property = kWallpaperProperty;
  for (const char pane : kWallpaperPanes) {
    // Replaces the last letter of the property's name, so that the loop reads one property for
    // each pane.
    property.back() = pane;
    const std::string stored = properties_.Read(property.c_str()).value_or("");
    if (stored.size() < sizeof(tagTAVID) + sizeof(uint32_t)) continue;
    common::ByteReader bytes = MakeByteReader(stored);
    // The ID is read in the condition, so the reader already stands at the value when ReadU16() is
    // called.
    if (const std::optional<ExportedObject> picture = ExportObject(ReadId(bytes)))
      source_.SendCode(TF_WALLPAPER, picture->name.Text(),
                       flt::WallpaperSettings{.pane = pane, .value = bytes.ReadU16()}.Pack());
  }
}

// Exports an object that a definition refers to. Returns an empty result if the object is missing, or if it
// can't be exported with this writer.
std::optional<StyleAndMetadataExporter::ExportedObject> StyleAndMetadataExporter::ExportObject(
    const tagTAVID& id) {
  // No ID means that nothing was chosen, which is normal. An ID without an object is logged below,
  // because the definition refers to something that is missing.
  if (IsNone(id)) return std::nullopt;
  const ItemName name(Tav_GetObjectNameA, infobase_, id);
  if (!name) {
    source_.host.LogFailure(0, msg::kObjectNotFound);
    return std::nullopt;
  }
  const EmbeddedObjectExporter::Kind kind = objects_.ExportObject(id, name.Text()).kind;
  // The name is returned with the kind, so that the caller can still use its text for the code
  // that refers to the object.
  return kind == EmbeddedObjectExporter::Kind::kNone ? std::nullopt
                                                     : std::optional(ExportedObject{name, kind});
}

void StyleAndMetadataExporter::SendNamedPopups() {
  objects_.ForEachObjectOfClass(kNamedPopupClass, [&](const tagTAVID& id, const char* name) {
    std::string size = Properties(infobase_, id).Read(kSizeProperty).value_or("");
    // Pads a missing or short size with zeros, so that both numbers can be read. A popup without
    // this property is sent with width 0 and height 0.
    size.resize(sizeof(uint32_t));
    common::ByteReader bytes = MakeByteReader(size);
    const FLTNOTE block{.title = name, .width = bytes.ReadU16(), .height = bytes.ReadU16()};
    const int32_t result = source_.SendCode(TF_DEFINE_NAMED_POPUP, &block);
    // The contents and the end code are sent only if the writer accepted the popup.
    if (result == 0) SendObjectText(id, TF_END_NAMED_POPUP);
    return result;
  });
}

void StyleAndMetadataExporter::SendPageLayout(const char* name, TFCODE begin, TFCODE end) {
  tagTAVID id;
  // A missing header or footer is normal and isn't reported. The object is looked up first, so the
  // begin code is never sent without one.
  if (Tav_GetObjectIDA(infobase_, kLayoutClass, name, &id) == TAV_OK && source_.SendCode(begin) == 0)
    SendObjectText(id, end);
}

// Must follow an accepted begin code, because it sends the end code in any case.
void StyleAndMetadataExporter::SendObjectText(const tagTAVID& id, TFCODE end) {
  FormattedTextExporter::SendObjectText(source_, objects_, id, 1);
  source_.SendCode(end);
}

}  // namespace framework::infobase
