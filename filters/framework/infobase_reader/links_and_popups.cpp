// The part of FormattedTextExporter that sends links, popups and notes.
#include <utility>

#include "filters/framework/infobase/object_and_property_name_constants.h"
#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase/strings.enu.h"
#include "filters/framework/infobase_reader/formatted_text_exporter.h"

namespace framework::infobase {
namespace {

using common::LinkData;
using common::LinkType;

// Fills in the two members that jump, query and object links have in common. For a link within the
// same infobase they keep their defaults. The block points into `link`, which must therefore
// outlive it.
template <class Block>
Block AddOtherInfobase(const LinkData& link, Block block) {
  if (common::IsInterInfobaseLink(link.type)) {
    block.infobaseId = &link.infobaseId;
    block.locator = link.locator.c_str();
  }
  return block;
}

// Reads the text of a popup or a note.
class PopupText {
 public:
  PopupText(const InfobaseExportState& source, const tagTAVLINKA& link, size_t depth) {
    const std::string_view text(static_cast<const char*>(link.content), link.contentLength);
    // The depth is tested first, so text that is nested too deeply isn't even parsed and counts as
    // unreadable. With a limit of N, popups at depths 0 to N - 1 are read.
    isReadable = depth < kMaxPopupDepth && ParseRecordText(text, RecordContent::CollectToken, &content);
    // Closes a table that the text has left open, and throws if memory ran out while the tokens
    // were collected.
    content.FinishRecord();
    if (content.PopupField() && source.allowsDefinitions)
      field_.emplace(Tav_GetFieldNameA, source.infobase, *content.PopupField());
  }
  const char* Field() const { return field_ ? field_->Text() : nullptr; }

  // As `kPopup` content, this ignores record tokens such as levels and groups, and takes the first
  // field out of the text as the popup's own field.
  RecordContent content{RecordContent::Kind::kPopup};
  bool isReadable;

 private:
  std::optional<ItemName> field_;
};

}  // namespace

// The style name comes from the infobase if the link has a style that can be found, and otherwise
// from the link's type name. `hasLink_` remembers whether a link was really begun, so that
// `EndLink` doesn't end one that the writer never got.
void FormattedTextExporter::SendLink(const tagTAVLINKA& link, const tagTAVID* styleId) {
  if (styleId) {
    if (const ItemName style(Tav_GetLinkStyleNameA, source_.infobase, *styleId); style) {
      // The definition must precede the link that uses the style.
      if (source_.options.definesOnApply)
        SendStyleCode(TF_RESERVED3, style.Text(), Tav_ReadLinkStyleA, *styleId);
      hasLink_ = BeginLink(link, style.Text());
      return;
    }
  }
  hasLink_ = BeginLink(link, flt::ToSingleLine(link.typeName).c_str());
}

// Returns true only if the writer has accepted the link, which then needs a TF_END_LINK. The
// pointers in the blocks refer to `data` or to local names, so each block must be sent before its
// function returns.
bool FormattedTextExporter::BeginLink(const tagTAVLINKA& link, const char* style) {
  const std::optional<LinkData> data = common::ReadLinkData(link);
  if (!data) return LogDamagedItem(link.typeName);
  const char* const text = data->text.c_str();
  switch (data->type) {
    case LinkType::kJump:
    case LinkType::kInterJump:
      return BeginJump(*data, style);
    case LinkType::kQuery:
    case LinkType::kInterQuery:
    case LinkType::kEndNote:
      return BeginQuery(*data, style);
    case LinkType::kObject:
    case LinkType::kInterObject:
      return BeginObjectLink(*data, style);
    case LinkType::kData:
    case LinkType::kNamedPopup:
      return BeginLinkByName(*data, style);
    case LinkType::kPopup:
      // A popup also needs the original link, because its text is in `link.content` and not in
      // `data`.
      return SendPopup(link, *data, style);
    case LinkType::kProgram: {
      const FLTPROGRAMLINK block{.style = style, .command = text};
      return source_.SendCode(TF_PROGRAM_LINK, &block) == 0;
    }
    case LinkType::kScript:
      return source_.SendCode(TF_SCRIPT_LINK, text, style) == 0;
    case LinkType::kCommand:
      return source_.SendCode(TF_COMMAND_LINK, text, style) == 0;
    case LinkType::kWeb:
      return source_.SendCode(TF_WWW_URL_LINK, text, style) == 0;
    default:
      return source_.SendCode(TFX_TAVLINK, &link, style) == 0;
  }
}

bool FormattedTextExporter::BeginJump(const LinkData& link, const char* style) {
  FLTJUMPLINK block = AddOtherInfobase(link, FLTJUMPLINK{.style = style, .destination = link.name.c_str()});
  if (link.type == LinkType::kInterJump) return source_.SendCode(TF_JUMP_LINK, &block) == 0;
  // A jump within the infobase stores only an ID, so its name is looked up here and replaces
  // `link.name` in the block. `LogFailure` returns its first argument, and so a missing
  // destination means that no link is begun.
  const ItemName destination(Tav_GetDestinationNameA, source_.infobase, link.id);
  if (!destination) return source_.host.LogFailure(false, msg::kDestinationNotFound);
  block.destination = destination.Text();
  return source_.SendCode(TF_JUMP_LINK, &block) == 0;
}

bool FormattedTextExporter::BeginQuery(const LinkData& link, const char* style) {
  const bool isOwn = link.type != LinkType::kInterQuery;
  // An end note's query applies to this infobase, just like that of an ordinary query link. Only
  // `kInterQuery` needs the other decoder.
  std::optional<std::string> query = (isOwn ? source_.queries : source_.otherQueries).DecodeQuery(link.query);
  if (!query) return LogDamagedItem(common::GetLinkTypeName(link.type));
  // Conversion is needed only if this infobase is of version 3.1 and the writer can't take its
  // objects as they are. Queries for other infobases are passed on as decoded.
  if (isOwn && source_.isVersion31 && !source_.acceptsVersion31Objects)
    query = source_.queries.ConvertFrom31(*query);

  if (link.type == LinkType::kEndNote) {
    const FLTQUERYNOTE block{
        .title = link.text.c_str(), .width = link.width, .height = link.height, .query = query->c_str()};
    return source_.SendCode(TF_ENDNOTE_LINK, &block, style) == 0;
  }
  const FLTQUERYLINK block = AddOtherInfobase(
      link, FLTQUERYLINK{.style = style, .query = query->c_str(), .showsOnlyHits = link.showsOnlyHits});
  return source_.SendCode(TF_QUERY_LINK, &block) == 0;
}

bool FormattedTextExporter::BeginObjectLink(const LinkData& link, const char* style) {
  FLTOBJECTLINK block = AddOtherInfobase(link, FLTOBJECTLINK{.style = style, .fitsWindow = link.fitsWindow});
  // An object in another infobase can't be exported from here. The writer gets just its name and
  // class, with a default for an empty class.
  if (link.type == LinkType::kInterObject) {
    block.object = link.name.c_str();
    block.className = link.className.empty() ? kHandlerObjectsClass : link.className.c_str();
    return source_.SendCode(TF_OBJECT_LINK, &block) == 0;
  }
  const ItemName name(Tav_GetObjectNameA, source_.infobase, link.id);
  if (!name) return source_.host.LogFailure(false, msg::kInvalidObjectLink);
  // The object is exported before the link is sent. If that fails, there is no link, since it
  // would lead nowhere.
  const EmbeddedObjectExporter::Exported object = objects_.ExportObject(link.id, name.Text());
  if (!object.IsAvailable()) return false;
  // Declared at this level because `block.className` can point into the string until the block has
  // been sent.
  const std::string handler = source_.acceptsVersion31Objects ? objects_.GetHandlerName(link.id) : "";
  block.object = name.Text();
  block.className = object.kind == EmbeddedObjectExporter::Kind::kOle ? kOleClass : kHandlerObjectsClass;
  if (source_.acceptsVersion31Objects) block.className = handler.c_str();
  return source_.SendCode(TF_OBJECT_LINK, &block) == 0;
}

bool FormattedTextExporter::BeginLinkByName(const LinkData& link, const char* style) {
  const bool isData = link.type == LinkType::kData;
  const ItemName name(Tav_GetObjectNameA, source_.infobase, link.id);
  if (!name) return source_.host.LogFailure(false, isData ? msg::kInvalidDataLink : msg::kInvalidPopupLink);
  if (isData)
    return objects_.ExportDataObject(link.id, name.Text()).IsAvailable() &&
           source_.SendCode(TF_DATA_LINK, name.Text(), style) == 0;
  const int32_t result = source_.SendCode(TF_NAMED_POPUP_LINK, name.Text(), style);
  // Only TFERR_NOT_HANDLED leads to the ordinary popup. After another error the link is dropped.
  return result == TFERR_NOT_HANDLED ? SendAsPopup(link.id, name.Text(), style) : result == 0;
}

// Sends a named popup as an ordinary popup link, for a writer that doesn't support named popups. Named popups
// can link to each other in an endless loop. Therefore, inside another popup, a named popup is sent only if
// it hasn't been sent before.
bool FormattedTextExporter::SendAsPopup(const tagTAVID& id, const char* name, const char* style) {
  // Asked outside the condition below, so that the question is also put at depth 0, where the
  // answer doesn't matter. For example, if A links to B and B links back to A, then A is sent at
  // depth 0 and B at depth 1, but the inner link to A is refused.
  const bool isFirst = objects_.IsFirstUseOfObject(id);
  if (depth_ > 0 && (!isFirst || depth_ >= kMaxPopupDepth)) return false;
  const FLTPOPUPLINK block{.style = style, .title = name};
  source_.SendCode(TF_POPUP_LINK, &block);
  SendObjectText(source_, objects_, id, depth_ + 1);
  return source_.SendCode(TF_START_LINK_TEXT) == 0;
}

// Sends the text of a popup, followed by TF_START_LINK_TEXT, which ends the popup. Both are sent even if the
// writer rejects the popup. If the text is damaged, only TF_START_LINK_TEXT is sent. If the damaged popup is
// inside another popup, nothing is sent, because TF_START_LINK_TEXT would end the outer popup.
bool FormattedTextExporter::SendPopup(const tagTAVLINKA& link, const LinkData& data, const char* style) {
  const PopupText text(source_, link, depth_);
  if (text.isReadable) {
    // A named string and not a temporary, because the block keeps a pointer to its characters.
    const std::string title = data.text.substr(0, kMaxNameLength);
    const FLTPOPUPLINK block{.style = style,
                             .title = title.c_str(),
                             .width = data.width,
                             .height = data.height,
                             .field = text.Field()};
    source_.SendCode(TF_POPUP_LINK, &block);
    // A new exporter sends the inner text, so its own link state can't disturb the link that is
    // open here. The increased depth is what finally stops nested popups.
    FormattedTextExporter(source_, objects_, text.content, depth_ + 1).SendContent();
  } else {
    LogDamagedItem(link.typeName);
    if (depth_ > 0) return false;
  }
  return source_.SendCode(TF_START_LINK_TEXT) == 0;
}

// Notes are stored as popup links; data of another type is skipped without a message. Unlike a
// popup, a note has no link text and doesn't affect `hasLink_`.
void FormattedTextExporter::SendNote(const tagTAVLINKA& note) {
  const std::optional<LinkData> data = common::ReadLinkData(note);
  if (!data || data->type != LinkType::kPopup) return;
  const PopupText text(source_, note, depth_);
  if (text.isReadable) {
    const std::string title = data->text.substr(0, kMaxNameLength);
    const FLTNOTE block{
        .title = title.c_str(), .width = data->width, .height = data->height, .field = text.Field()};
    source_.SendCode(TF_NOTE, &block);
    FormattedTextExporter(source_, objects_, text.content, depth_ + 1).SendContent();
  } else {
    LogDamagedItem(note.typeName);
    // Inside a popup or another note, a lone TF_END_NOTE could end the wrong item, so nothing is
    // sent.
    if (depth_ > 0) return;
  }
  source_.SendCode(TF_END_NOTE);
}

void FormattedTextExporter::EndLink() {
  // The flag is cleared at the same time, so a second call sends nothing.
  if (std::exchange(hasLink_, false)) source_.SendCode(TF_END_LINK);
}

// Returns false so that callers can log the damage and report "no link" in one statement.
bool FormattedTextExporter::LogDamagedItem(const char* itemType) {
  source_.host.Log(msg::kDamagedLink, itemType);
  return false;
}

}  // namespace framework::infobase
