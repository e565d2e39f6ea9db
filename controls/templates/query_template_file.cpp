// The format of a query template. Numbers are little-endian, and strings end with a zero byte. The first
// column contains the size of each number in bytes.
//
//   4     "TEM" and a zero byte
//   2, 2  version: 1, 1
//   1     number of items
//   2, 2  width and height
//         caption
//         each item: x, y, width, height and ID (2 bytes each), style (4 bytes), class name, text
//         query
//         help query
//         optional: both queries again in their stored form, each followed by two zero bytes
//
// The stored form of a query never contains two consecutive zero bytes, and never ends with one.
#include "controls/templates/query_template_file.h"

#include <algorithm>

#include "common/byte_reader_and_writer.h"
#include "common/unique_id_compression.h"

namespace templates {
namespace {

constexpr uint32_t kMagic = 0x004D4554;
constexpr std::string_view kEndOfEncoded("\0\0", 2);

common::ByteReader MakeReader(std::string_view bytes) {
  return common::ByteReader({reinterpret_cast<const uint8_t*>(bytes.data()), bytes.size()});
}

std::string ReadText(common::ByteReader& in) {
  std::string text;
  while (const uint8_t byte = in.ReadU8()) text += static_cast<char>(byte);
  return text;
}

CDlgItem ReadItem(common::ByteReader& in) {
  CDlgItem item;
  for (int16_t* length : {&item.x, &item.y, &item.cx, &item.cy}) *length = static_cast<int16_t>(in.ReadU16());
  item.id = in.ReadU16();
  item.style = in.ReadU32();
  item.className = ReadText(in);
  item.text = ReadText(in);
  return item;
}

// Reports whether the stored form of a query has been cut off in the middle of a name. A name is stored as a
// mark, an ID, the name itself and the same mark again.
bool EndsInName(std::string_view stored) {
  constexpr char kFirstMark = 1, kKeyword = 3, kLastMark = 5;
  while (!stored.empty()) {
    const char mark = stored.front();
    stored.remove_prefix(1);
    if (mark < kFirstMark || mark > kLastMark) continue;
    if (mark == kKeyword) {
      stored.remove_prefix(std::min<size_t>(stored.size(), 1));
      continue;
    }
    common::Bytes rest(reinterpret_cast<const uint8_t*>(stored.data()), stored.size());
    STAVID id;
    if (!common::Srv_DecompressID(rest, id)) return true;
    const size_t end = stored.find(mark, stored.size() - rest.size());
    if (end == stored.npos) return true;
    stored.remove_prefix(end + 1);
  }
  return false;
}

void ReadEncodedTexts(std::string_view tail, EndCheck ending, QueryTemplateFile* file) {
  const size_t first = tail.find(kEndOfEncoded);
  if (first == tail.npos) return;
  std::string_view help = tail.substr(first + kEndOfEncoded.size());
  size_t end = help.find(kEndOfEncoded);
  if (ending == EndCheck::kExact) {
    if (end == help.npos || help.find(kEndOfEncoded, end + kEndOfEncoded.size()) != help.npos) return;
  } else if (end == help.npos) {
    if (!help.ends_with('\0')) return;
    end = help.size() - 1;
    // If the last zero byte is in the middle of a name, the end of the help query is missing.
    if (EndsInName(help.substr(0, end))) return;
  }
  help = help.substr(0, end);
  if (std::max(first, help.size()) > kMaxEncodedText) return;
  file->encodedQuery = tail.substr(0, first);
  file->encodedHelp = help;
}

template <class Number>
void AppendNumber(std::string& bytes, Number value) {
  uint8_t stored[sizeof value];
  common::StoreLittleEndian(stored, value);
  bytes.append(stored, stored + sizeof value);
}

void AppendText(std::string& bytes, const std::string& text) {
  bytes.append(text.c_str()) += '\0';
}

}  // namespace

ReadResult ReadTemplate(std::string_view bytes, QueryTemplateFile* file, EndCheck endCheck) {
  common::ByteReader in = MakeReader(bytes);
  if (in.Remaining() < sizeof kMagic || in.ReadU32() != kMagic) return ReadResult::kNotATemplate;
  *file = {};
  try {
    file->header.firstVersion = in.ReadU16();
    file->header.secondVersion = in.ReadU16();
    const uint8_t count = in.ReadU8();
    file->header.width = in.ReadU16();
    file->header.height = in.ReadU16();
    file->header.caption = ReadText(in);
    while (file->items.size() < count) file->items.push_back(ReadItem(in));
    file->query = ReadText(in);
    file->help = ReadText(in);
  } catch (const common::DamagedBytes&) {
    return ReadResult::kTruncated;
  }
  ReadEncodedTexts(bytes.substr(bytes.size() - in.Remaining()), endCheck, file);
  return ReadResult::kRead;
}

std::optional<std::string> WriteTemplate(const QueryTemplateFile& file) {
  if (file.items.size() > kMaxItems) return {};
  std::string bytes;
  AppendNumber(bytes, kMagic);
  AppendNumber(bytes, file.header.firstVersion);
  AppendNumber(bytes, file.header.secondVersion);
  AppendNumber(bytes, static_cast<uint8_t>(file.items.size()));
  AppendNumber(bytes, file.header.width);
  AppendNumber(bytes, file.header.height);
  AppendText(bytes, file.header.caption);
  for (const CDlgItem& item : file.items) AppendItem(bytes, item);
  AppendText(bytes, file.query);
  AppendText(bytes, file.help);
  return bytes.append(file.encodedQuery).append(kEndOfEncoded).append(file.encodedHelp).append(kEndOfEncoded);
}

void AppendItem(std::string& bytes, const CDlgItem& item) {
  for (const int16_t length : {item.x, item.y, item.cx, item.cy})
    AppendNumber(bytes, static_cast<uint16_t>(length));
  AppendNumber(bytes, item.id);
  AppendNumber(bytes, item.style);
  AppendText(bytes, item.className);
  AppendText(bytes, item.text);
}

std::optional<CDlgItem> ReadNextItem(std::string_view& bytes) {
  common::ByteReader in = MakeReader(bytes);
  try {
    CDlgItem item = ReadItem(in);
    bytes.remove_prefix(bytes.size() - in.Remaining());
    return item;
  } catch (const common::DamagedBytes&) {
    return {};
  }
}

}  // namespace templates
