/*
 * Converts values to keys that sort as plain bytes, and writes and reads runs of such keys with
 * their hits. For each term, the writer needs `BeginTerm`, then `AddHits` if there are hits, then
 * `EndTerm`. Both sides keep the previous key, because a term stores only the part that differs
 * from it, so a run can be read only from its beginning and in order.
 */
#include "engine/index/sorted_term_run.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "engine/storage/encoding/varint.h"

namespace engine {

using common::Bytes;

namespace {

template <class Number>
void AppendBigEndian(std::string& to, Number value) {
  // The shift is signed so that the loop can end after 0. The 32-bit number 0x01020304 becomes the
  // bytes 01 02 03 04, which compare like the number itself.
  for (int shift = sizeof value * 8 - 8; shift >= 0; shift -= 8) to += static_cast<char>(value >> shift);
}
template <class Number>
Number ReadBigEndian(const uint8_t* from) {
  Number value = 0;
  for (size_t i = 0; i < sizeof value; ++i) value = value << 8 | from[i];
  return value;
}

constexpr uint32_t kSign32 = 0x80000000;
constexpr uint64_t kSign64 = uint64_t{kSign32} << 32;

const uint8_t* GetBytes(const std::string& text) {
  return reinterpret_cast<const uint8_t*>(text.data());
}

}  // namespace

std::string MakeIdValue(const STAVID& id) {
  std::string value;
  for (uint32_t word : {id.replicaHigh, id.replicaLow, id.second, id.serial}) AppendBigEndian(value, word);
  return value;
}
STAVID ReadIdValue(Bytes value) {
  const auto word = [&value](size_t i) { return ReadBigEndian<uint32_t>(value.data() + 4 * i); };
  // The value begins with `replicaHigh`, but the initializer takes the words in the opposite
  // order.
  return {word(3), word(2), word(1), word(0)};
}

std::string MakeLongValue(int32_t number) {
  std::string value;
  // Flipping the sign bit moves negative numbers below the others: -1 becomes 0x7FFFFFFF, and 0
  // becomes 0x80000000.
  AppendBigEndian(value, static_cast<uint32_t>(number) ^ kSign32);
  return value;
}
int32_t ReadLongValue(Bytes value) {
  return static_cast<int32_t>(ReadBigEndian<uint32_t>(value.data()) ^ kSign32);
}

// Inverts all bits of negative numbers, because otherwise their bits would sort in the wrong order.
std::string MakeDoubleValue(double number) {
  // The addition converts -0.0 to 0.0, so that both are the same term.
  const auto bits = std::bit_cast<uint64_t>(number + 0.0);
  std::string value;
  // Other numbers get the top bit, which places them above the negative ones: -2.0 becomes
  // 0x3FFFFFFFFFFFFFFF, -1.0 becomes 0x400FFFFFFFFFFFFF, and 1.0 becomes 0xBFF0000000000000.
  AppendBigEndian(value, bits & kSign64 ? ~bits : bits | kSign64);
  return value;
}
double ReadDoubleValue(Bytes value) {
  const auto bits = ReadBigEndian<uint64_t>(value.data());
  return std::bit_cast<double>(bits & kSign64 ? bits & ~kSign64 : ~bits);
}

std::string MakeTermKey(TermKind kind, const STAVID& field, Bytes value) {
  std::string key(1, static_cast<char>(kind));
  key += MakeIdValue(field);
  key.append(value.begin(), value.end());
  return key;
}
TermKind GetTermKind(const std::string& key) {
  return static_cast<TermKind>(key[0]);
}
STAVID GetTermField(const std::string& key) {
  return ReadIdValue({GetBytes(key) + 1, kTermValueOffset - 1});
}

// ---- Writing.

void TermRunWriter::BeginTerm(const std::string& key, uint32_t recordCount, bool hasSet) {
  start_ = run_.size();
  // Leaves room for the size, which isn't known until `EndTerm`.
  run_.resize(start_ + sizeof(uint32_t));
  const size_t shared = std::mismatch(key.begin(), key.end(), key_.begin(), key_.end()).first - key.begin();
  storage::AppendVarint(run_, shared);
  storage::AppendVarint(run_, key.size() - shared);
  run_.insert(run_.end(), key.begin() + shared, key.end());
  // For example, 5 records with a stored set give 11.
  storage::AppendVarint(run_, uint64_t{recordCount} << 1 | hasSet);
  key_ = key;
}

void TermRunWriter::AddHits(const TermHits& hits) {
  // `ReadHits` relies on this order. The sizes of the last two parts aren't written: that of the
  // frequencies follows from `groups`, and the offsets take up the rest of the term.
  for (const uint64_t number :
       {uint64_t{hits.first}, uint64_t{hits.last} - hits.first, uint64_t{hits.leading},
        uint64_t{hits.trailing}, uint64_t{hits.set.size()}, uint64_t{hits.groups}})
    storage::AppendVarint(run_, number);
  for (const Bytes part : {hits.set, hits.frequencies, hits.offsets})
    run_.insert(run_.end(), part.begin(), part.end());
}

void TermRunWriter::EndTerm() {
  const size_t size = run_.size() - start_ - sizeof(uint32_t);
  common::StoreLittleEndian(run_.data() + start_, static_cast<uint32_t>(size));
}

// ---- Reading.

TermRunReader::TermRunReader(std::vector<uint8_t> run)
    : buffer_(std::move(run)), next_(buffer_.data()), filled_(next_ + buffer_.size()) {}

TermRunReader::TermRunReader(std::shared_ptr<CIndexFile> file, uint64_t offset, uint64_t size)
    : next_(nullptr), filled_(nullptr), file_(std::move(file)), offset_(offset), bytesLeft_(size) {}

// Ensures that at least `minSize` bytes, starting at `next_`, are in memory.
void TermRunReader::FillBuffer(size_t minSize) {
  constexpr size_t kChunkSize = 64 * 1024;
  const size_t have = filled_ - next_;
  if (have >= minSize) return;
  // A run in memory has no bytes left to read, so a lack of data ends here and the null `file_` is
  // never used.
  if (have + bytesLeft_ < minSize) throw common::DamagedBytes();
  // The unread bytes move to the front, and the buffer may grow below. Pointers into it from
  // before are then no longer valid.
  if (have) std::memmove(buffer_.data(), next_, have);
  const size_t more = std::min<uint64_t>(bytesLeft_, std::max(minSize, kChunkSize) - have);
  if (buffer_.size() < have + more) buffer_.resize(have + more);
  file_->Read(offset_, {buffer_.data() + have, more});
  offset_ += more;
  bytesLeft_ -= more;
  next_ = buffer_.data();
  filled_ = next_ + have + more;
}

bool TermRunReader::Next() {
  if (next_ == filled_ && !bytesLeft_) return false;
  FillBuffer(sizeof(uint32_t));
  const size_t size = common::LoadLittleEndian<uint32_t>(next_);
  FillBuffer(sizeof(uint32_t) + size);
  // This must follow both calls of `FillBuffer`, because each of them may move the data. `next_`
  // skips the whole term at once, so the caller doesn't have to read the hits.
  at_ = next_ + sizeof(uint32_t);
  next_ = end_ = at_ + size;
  size_ = sizeof(uint32_t) + size;

  const uint64_t shared = ReadNumber(), more = ReadNumber();
  // Otherwise, damaged numbers could pad the key with zeros or make it include bytes behind the
  // term.
  if (shared > key_.size() || more > static_cast<size_t>(end_ - at_)) throw common::DamagedBytes();
  key_.resize(shared);
  key_.append(reinterpret_cast<const char*>(at_), more);
  at_ += more;
  const uint64_t records = ReadNumber();
  records_ = static_cast<uint32_t>(records >> 1);
  hasSet_ = records & 1;
  return true;
}

TermHits TermRunReader::ReadHits() {
  TermHits hits;
  hits.first = static_cast<uint32_t>(ReadNumber());
  hits.last = hits.first + static_cast<uint32_t>(ReadNumber());
  hits.leading = static_cast<uint32_t>(ReadNumber());
  hits.trailing = static_cast<uint32_t>(ReadNumber());
  const uint64_t size = ReadNumber();
  hits.groups = ReadNumber();
  common::ByteReader in(Bytes(at_, end_));
  hits.set = in.ReadBytes(size);
  // Two groups share a byte, so 5 groups take 3 bytes.
  hits.frequencies = in.ReadBytes((hits.groups + 1) / 2);
  hits.offsets = in.ReadBytes(in.Remaining());
  return hits;
}

uint64_t TermRunReader::ReadNumber() {
  common::ByteReader in(Bytes(at_, end_));
  const uint64_t number = storage::ReadVarint64(in);
  at_ = in.Position();
  return number;
}

}  // namespace engine
