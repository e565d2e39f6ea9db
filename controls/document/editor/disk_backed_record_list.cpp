/*
 * Keeps copies of records as stored text in large blocks, which move to a temporary file when they
 * are full. `Add` appends to the last block, and `GetRecord` finds the record's block, loads it if
 * necessary and rebuilds the record from header and text. `AdjacentRecords` builds on this for a
 * run of records, of which only the first and last stay in memory as whole records.
 */
#include "controls/document/editor/disk_backed_record_list.h"

#include "controls/document/changes/table_of_contents_text_marking.h"
#include "controls/document/editor/record_serialization.h"
#include "controls/document/editor/strings.enu.h"
#include "controls/document/text/record_to_token_converter.h"
#include "controls/document/view/record_reader.h"
#include "controls/errors/exceptions_and_error_codes.h"
#include "platform/path.h"

namespace document {
namespace {

constexpr size_t kMinBlockSize = 1 << 20;
// Blocks are padded to a multiple of the unit in which the temporary file is encrypted. Otherwise, appending
// a block would encrypt the end of the previous block again.
constexpr size_t kBlockAlignment = 4096;

// Precedes the stored text of each record, and contains the attributes that the text doesn't include.
struct Header {
  tagTAVID level;
  uint32_t version;
  uint32_t size;
  bool isTagged;
  bool isReconciled;
};

}  // namespace

void DiskBackedRecordList::Add(const Record& record) {
  std::string text;
  try {
    text = GetStoredBytes([&](TokenSink& sink) { WriteStoredTokens(WithNormalizedHeading(record), sink); });
  } catch (const common::CException&) {
    // The record is kept whole under the index that it is about to get. Its location is still
    // added below, with empty text, so that later indexes stay correct.
    unstorable_.emplace_back(size(), record);
  }
  // A size above 0 marks a block as closed, whether or not it reached the file.
  if (blocks_.empty() || blocks_.back().size > 0) blocks_.emplace_back();
  Block& block = blocks_.back();
  locations_.push_back(
      {record.id, static_cast<uint32_t>(blocks_.size() - 1), static_cast<uint32_t>(block.bytes.size())});
  const Header header{record.level, record.version, static_cast<uint32_t>(text.size()), record.isTagged,
                      record.isReconciled};
  block.bytes.append(reinterpret_cast<const char*>(&header), sizeof header).append(text);
  if (block.bytes.size() >= kMinBlockSize) MoveBlockToFile(block);
}

void DiskBackedRecordList::MoveBlockToFile(Block& block) {
  // Rounds up: 1,050,000 bytes become 257 * 4096 = 1,052,672. The padding is never parsed, because
  // each header gives the size of its text.
  block.bytes.resize((block.bytes.size() + kBlockAlignment - 1) / kBlockAlignment * kBlockAlignment);
  block.size = block.bytes.size();
  block.start = file_.GetSize();
  // If the file can't be created or written, the block keeps its bytes, and `GetBlockBytes`
  // returns them from memory.
  if (!file_.IsOpen() && file_.Create(platform::GetLargeTempPath() + "/TavUnd?????.tmp") != 0) return;
  if (!file_.WriteAt(block.start, block.bytes.data(), block.size)) return;
  block.bytes.clear();
  block.bytes.shrink_to_fit();
}

std::string_view DiskBackedRecordList::GetBlockBytes(size_t index) {
  const Block& block = blocks_[index];
  if (!block.bytes.empty()) return block.bytes;
  if (readBlock_ != index) {
    // Reset before the buffer is overwritten, so that a failed read can't leave the old index with
    // wrong bytes. The buffer holds one block, so a returned view is valid only until another
    // block is read.
    readBlock_.reset();
    readBytes_.resize(block.size);
    if (file_.ReadAt(block.start, readBytes_.data(), block.size) != block.size)
      controls::Fail(ZRCTRL_FAILED, msg::kCannotReadKeptText);
    readBlock_ = index;
  }
  return readBytes_;
}

Record DiskBackedRecordList::GetRecord(size_t index) {
  const auto whole = std::ranges::find(unstorable_, index, &std::pair<size_t, Record>::first);
  if (whole != unstorable_.end()) return whole->second;
  const Location& place = locations_[index];
  const std::string_view bytes = GetBlockBytes(place.block).substr(place.offset);
  Header header;
  // Copied rather than accessed in place, because texts of varying length leave the headers
  // unaligned.
  bytes.copy(reinterpret_cast<char*>(&header), sizeof header);
  BytesReader reader(bytes.substr(sizeof header, header.size));
  Record record = ReadStoredText(&reader);
  CheckReadable(record);
  record.id = place.id;
  record.level = header.level;
  record.version = header.version;
  record.isTagged = header.isTagged;
  record.isReconciled = header.isReconciled;
  return record;
}

void DiskBackedRecordList::CheckStorable() const {
  // `Add` sets such records aside without reporting an error. The check is made on the first of
  // them, in the form that `Add` tried to store.
  if (!unstorable_.empty()) document::CheckStorable(WithNormalizedHeading(unstorable_.front().second));
}

void AdjacentRecords::Add(Record record) {
  if (ends.size() < 2) return ends.push_back(std::move(record));
  if (!middle) middle = std::make_shared<DiskBackedRecordList>();
  // The previous last record moves to the middle: after A, B and C, `ends` holds A and C, and
  // `middle` holds B.
  middle->Add(ends.back());
  ends.back() = std::move(record);
}

const tagTAVID& AdjacentRecords::IdAt(size_t index) const {
  if (index == 0) return ends.front().id;
  // With 5 records, indexes 1 to 3 are 0 to 2 in `middle`. Index 0 requires that the list isn't
  // empty.
  return index + 1 == size() ? ends.back().id : middle->IdAt(index - 1);
}

Record AdjacentRecords::GetRecord(size_t index) const {
  if (index == 0) return ends.front();
  return index + 1 == size() ? ends.back() : middle->GetRecord(index - 1);
}

std::optional<size_t> AdjacentRecords::FindIndex(const tagTAVID& id) const {
  for (size_t index = 0; index < size(); ++index)
    if (IdAt(index) == id) return index;
  return std::nullopt;
}

}  // namespace document
