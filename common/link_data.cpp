/*
 * Converts link data between its stored bytes and LinkData. Both directions run through one
 * function template that visits the fields in stored order, with a codec that either takes bytes
 * from the front of the input or appends them to the output. The codecs don't stop at a bad field.
 * They clear a flag, which the calling functions check once at the end before they return a
 * result.
 */
#include "common/link_data.h"

#include "common/ascii_case.h"
#include "common/unique_id_compression.h"

namespace common {
namespace {

// Indexed by the value of LinkType, so both lists must keep the same order. The empty last entry
// belongs to kOther.
constexpr const char* kTypeNames[] = {"Jump",
                                      "Query",
                                      "Object",
                                      "Inter Infobase Jump",
                                      "Inter Infobase Query",
                                      "Inter Infobase Object",
                                      "Popup",
                                      "End Note",
                                      "Named Popup",
                                      "Data",
                                      "Web",
                                      "Program",
                                      "Command",
                                      "Script",
                                      ""};
// A query length takes two bytes, but 0x8000 and above would be negative as a signed number, so
// the limit is 32767. A caption length has one byte, hence 255.
constexpr size_t kMaxQuery = INT16_MAX, kMaxCaption = UINT8_MAX, kSizeBytes = 4;

// Once `isValid` is false it stays false, and `Take` then changes neither its target nor the
// remaining data. Later fields can therefore be requested without a check after each one.
class Reader {
 public:
  explicit Reader(Bytes data) : in_(data) {}

  void Id(STAVID& id) { isValid &= Srv_DecompressID(in_, id); }
  void Flag(bool& flag) { flag = Number(1) != 0; }
  void Short(uint16_t& number) { number = static_cast<uint16_t>(Number(2)); }
  void TextWithLength(std::string& text, size_t lengthBytes, size_t maxLength) {
    const size_t length = Number(lengthBytes);
    isValid &= length <= maxLength;
    Take(text, length);
  }
  void RemainingText(std::string& text) { Take(text, in_.size()); }

  bool isValid = true;

 private:
  size_t Number(size_t bytes) {
    std::string taken;
    Take(taken, bytes);
    // Pads a one-byte number with a zero high byte, so that 5 is loaded as 05 00. After a failed
    // read the string is empty, and the number becomes 0.
    taken.resize(2);
    return LoadLittleEndian<uint16_t>(reinterpret_cast<const uint8_t*>(taken.data()));
  }
  void Take(std::string& text, size_t length) {
    isValid &= length <= in_.size();
    if (!isValid) return;
    text.assign(in_.begin(), in_.begin() + static_cast<ptrdiff_t>(length));
    in_ = in_.subspan(length);
  }

  Bytes in_;
};

class Writer {
 public:
  void Id(const STAVID& id) {
    uint8_t bytes[kMaxCompressedId];
    out.Append(Bytes(bytes, Srv_CompressID(bytes, id)));
  }
  void Flag(bool flag) { out.WriteU8(flag); }
  void Short(uint16_t number) { out.WriteU16(number); }
  void TextWithLength(const std::string& text, size_t lengthBytes, size_t maxLength) {
    // A text that is too long is still appended, with a length that may be cut off, but the
    // cleared flag makes WriteLinkData discard all of the output.
    isValid &= text.size() <= maxLength;
    if (lengthBytes == 1)
      out.WriteU8(static_cast<uint8_t>(text.size()));
    else
      out.WriteU16(static_cast<uint16_t>(text.size()));
    out.Append(text);
  }
  void RemainingText(const std::string& text) { out.Append(text); }

  ByteWriter out;
  bool isValid = true;
};

// Reads or writes link data, depending on whether `codec` is a Reader or a Writer. This way, the layout is
// defined only once.
template <class Codec>
void ProcessFields(Codec& codec, LinkData& link) {
  if (IsInterInfobaseLink(link.type)) {
    codec.Id(link.infobaseId);
    codec.TextWithLength(link.locator, 2, kMaxLinkLocator);
  }
  // `RemainingText` stores no length and reads everything that is left, so it can only be the last
  // field. That is why the query of kInterQuery, which a flag follows, has a length and that of
  // kQuery has none.
  switch (link.type) {
    case LinkType::kJump:
    case LinkType::kNamedPopup:
    case LinkType::kData:
      return codec.Id(link.id);
    case LinkType::kQuery:
      codec.Flag(link.showsOnlyHits);
      return codec.RemainingText(link.query);
    case LinkType::kObject:
      codec.Id(link.id);
      return codec.Flag(link.fitsWindow);
    case LinkType::kInterJump:
      return codec.TextWithLength(link.name, 1, kMaxLinkName);
    case LinkType::kInterQuery:
      codec.TextWithLength(link.query, 2, kMaxQuery);
      return codec.Flag(link.showsOnlyHits);
    case LinkType::kInterObject:
      codec.TextWithLength(link.className, 1, kMaxLinkName);
      codec.TextWithLength(link.name, 1, kMaxLinkName);
      return codec.Flag(link.fitsWindow);
    case LinkType::kPopup:
      codec.Short(link.width);
      codec.Short(link.height);
      return codec.RemainingText(link.text);
    case LinkType::kEndNote:
      codec.Short(link.width);
      codec.Short(link.height);
      codec.TextWithLength(link.text, 1, kMaxCaption);
      return codec.RemainingText(link.query);
    default:
      return codec.RemainingText(link.text);
  }
}

}  // namespace

LinkType FindLinkType(std::string_view name) {
  for (size_t i = 0; i < std::size(kTypeNames); ++i)
    if (EqualIgnoringAsciiCase(name, kTypeNames[i])) return static_cast<LinkType>(i);
  return LinkType::kOther;
}

const char* GetLinkTypeName(LinkType type) {
  return kTypeNames[static_cast<size_t>(type)];
}

std::optional<LinkData> ReadLinkData(LinkType type, Bytes data) {
  LinkData link{type};
  // With fewer than the four bytes for width and height, a popup counts as having no size, and the
  // bytes present are ignored. Other types treat missing bytes as an error.
  if (type == LinkType::kPopup && data.size() < kSizeBytes) return link;
  Reader reader(data);
  ProcessFields(reader, link);
  if (!reader.isValid) return std::nullopt;
  return link;
}

std::optional<LinkData> ReadLinkData(const tagTAVLINKA& link) {
  // The name may fill its whole array without a zero byte at the end, so the search for its end is
  // limited to the array.
  return ReadLinkData(FindLinkType({link.typeName, strnlen(link.typeName, sizeof link.typeName)}),
                      {static_cast<const uint8_t*>(link.data), link.data ? link.dataLength : 0});
}

std::optional<std::vector<uint8_t>> WriteLinkData(const LinkData& link) {
  // `ProcessFields` needs a link that it can modify, because a Reader fills it in. Writing
  // therefore works on a copy, in which the caption can also be shortened to pass the length
  // check.
  LinkData written = link;
  if (link.type == LinkType::kEndNote) written.text = link.text.substr(0, kMaxCaption);
  Writer writer;
  ProcessFields(writer, written);
  if (!writer.isValid) return std::nullopt;
  return writer.out.TakeBytes();
}

tagTAVLINKA MakeLink(LinkType type, Bytes data) {
  tagTAVLINKA link{sizeof link};
  std::strcpy(link.typeName, GetLinkTypeName(type));
  link.data = data.data();
  link.dataLength = static_cast<uint32_t>(data.size());
  return link;
}

}  // namespace common
