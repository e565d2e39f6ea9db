// VDB.DAT. Numbers have 32 bits, sums 64; a text is its length and its bytes.
//
//   version, sum of the VDB.VWD that belongs to it
//   first source, infobase, its locale
//   number of record classes, and for each: a byte for its comparison, number of entries, and for each:
//     name, applied, defined, referenced, flags, a byte with the number of records (+ 128: overflow), records
//     (a record from 2^31 on is a document, counted from there, of which no record is meant)
//   number of documents, and for each: path, records before it
//   sum of all that
#include "validate/base/directory.h"

#include <bit>

#include "filters/kit/filter.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/replacement.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

using common::ByteReader;
using common::Bytes;
using common::ByteWriter;

constexpr uint32_t kDatabaseVersion = 0x32424456;  // "VDB2"
constexpr char kOwnStore[] = "DOD4.DLL", kUsualExtension[] = "FIX";
// The smallest entry has an empty name and no records: 4 bytes for the length of the name, 16 for
// the four numbers and 1 for the number of records.
constexpr size_t kLongestExtension = 15, kSmallestEntry = 21;
constexpr uint8_t kOverflow = 128;

Bytes BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

void PutText(ByteWriter& out, std::string_view text) {
  out.U32(static_cast<uint32_t>(text.size()));
  out.Append(text);
}

// The result points into the bytes of the reader, so it must be copied if it is to outlive them.
std::string_view TakeText(ByteReader& in) {
  const Bytes text = in.Span(in.U32());
  return {reinterpret_cast<const char*>(text.data()), text.size()};
}

void PutTable(ByteWriter& out, NameTable& table) {
  // The entries are counted in a pass of their own, because ForEach skips removed names and the
  // number has to precede the entries.
  uint32_t count = 0;
  table.ForEach([&](const NameTable::Entry&) { ++count; });
  out.U8(static_cast<uint8_t>(table.GetComparison()));
  out.U32(count);
  table.ForEach([&](const NameTable::Entry& entry) {
    const VDBDATAITEM& item = entry.item;
    PutText(out, entry.name);
    for (const uint32_t word : {item.applied, item.defined, item.referenced, item.flags}) out.U32(word);
    // A list has at most kMaxRecords records, so the highest bit is free for the overflow mark. 50
    // records with overflow give 178, from which TakeTable gets back the mark (178 >= 128) and the
    // number (178 % 128 = 50).
    out.U8(static_cast<uint8_t>(item.records.size() + (item.overflow ? kOverflow : 0)));
    for (const uint32_t record : item.records) out.U32(record);
  });
}

NameTable TakeTable(ByteReader& in) {
  NameTable table(in.U8() ? Comparison::kExact : Comparison::kAsNames);
  const uint32_t count = in.U32();
  // Checked before memory is reserved, so that a wrong number can't request a huge table. If 2100
  // bytes are left, for example, there can be at most 100 entries.
  if (count > in.Left() / kSmallestEntry) throw common::DamagedBytes();
  table.Reserve(count);
  for (uint32_t i = 0; i < count; ++i) {
    VDBDATAITEM& item = table.Get(TakeText(in));
    // The order must be the same as in PutTable, since nothing in the data tells the four numbers
    // apart.
    for (uint32_t* word : {&item.applied, &item.defined, &item.referenced, &item.flags}) *word = in.U32();
    const uint8_t records = in.U8();
    item.overflow = records >= kOverflow;
    for (int left = records % kOverflow; left > 0; --left) item.AddRecord(in.U32());
  }
  return table;
}

std::vector<uint8_t> PutDatabase(BDataTree& tree, Bytes wholeData) {
  ByteWriter out;
  out.U32(kDatabaseVersion);
  // Ties the database to the VDB.VWD saved with it. TakeDatabase rejects a pair whose files come
  // from different validations with different contents.
  out.U64(Checksum(wholeData));
  PutText(out, tree.source);
  PutText(out, tree.infobase);
  out.U32(tree.locale);
  out.U32(static_cast<uint32_t>(tree.tables.size()));
  for (NameTable& table : tree.tables) PutTable(out, table);
  out.U32(static_cast<uint32_t>(tree.documents.GetAll().size()));
  for (const Documents::Document& document : tree.documents.GetAll()) {
    PutText(out, document.path);
    out.U32(document.recordsBefore);
  }
  out.U64(Checksum(out.Get()));
  return out.Take();
}

// Both sums are compared before anything is stored in the tree. The version is only skipped here,
// because Read has already checked it.
void TakeDatabase(Bytes bytes, Bytes wholeData, BDataTree& tree) {
  // Without this check, the subtraction below would wrap around for a file shorter than its sum.
  if (bytes.size() < sizeof(uint64_t)) throw common::DamagedBytes();
  const Bytes body = bytes.first(bytes.size() - sizeof(uint64_t));
  ByteReader in(body);
  in.U32();
  if (ByteReader(bytes.subspan(body.size())).U64() != Checksum(body) || in.U64() != Checksum(wholeData))
    throw common::DamagedBytes();
  tree.source = TakeText(in);
  tree.infobase = TakeText(in);
  tree.locale = in.U32();
  // The position of a table is its record class, so tables that are already in the tree would
  // shift those that are read.
  tree.tables.clear();
  for (uint32_t left = in.U32(); left > 0; --left) tree.tables.push_back(TakeTable(in));
  for (uint32_t left = in.U32(); left > 0; --left) {
    // The path is read in a statement of its own, because the order in which function arguments
    // are evaluated isn't fixed, and the number follows the path in the file.
    const std::string_view path = TakeText(in);
    tree.documents.Add(std::string(path), in.U32());
  }
  // Bytes left over mean that the contents were misread. The tables below kFirstAssignedClass must
  // be there in any case.
  if (!in.AtEnd() || tree.tables.size() < kFirstAssignedClass) throw common::DamagedBytes();
}

}  // namespace

// Each step can be undone, so that a change within one word always shows.
uint64_t Checksum(Bytes bytes) {
  // Starting with the size makes the length part of the sum.
  uint64_t sum = bytes.size();
  // Takes eight bytes at a time and the rest singly: 21 bytes are two words and five single bytes.
  for (ByteReader in(bytes); !in.AtEnd();)
    sum = std::rotl((sum ^ (in.Left() >= sizeof sum ? in.U64() : in.U8())) * 0x9E3779B97F4A7C15, 29);
  return sum;
}

std::string ToFixExtension(std::string_view wanted) {
  while (wanted.starts_with('.')) wanted.remove_prefix(1);
  // VWD and DAT are the extensions of the directory's own files, which a to-fix list would
  // overwrite. Leading periods are already gone, so ".dat" is caught too, and "..." is empty and
  // becomes FIX.
  const bool isUsable = !wanted.empty() && wanted.find_first_of("/\\") == wanted.npos &&
                        !platform::EqualNoCase(wanted, "VWD") && !platform::EqualNoCase(wanted, "DAT");
  return std::string(isUsable ? wanted.substr(0, kLongestExtension) : kUsualExtension);
}

std::string Directory::GetToFixPath(std::string_view extension) const {
  return GetVDBPath() + "." + ToFixExtension(extension);
}

void Directory::CheckLibrary(const WholeData& whole) const {
  // A syntax check stores no names, so it needs no library.
  if (whole.syntaxOnly || platform::EqualNoCase(whole.library, kOwnStore)) return;
  messages_.FltLogMessage(whole.library.empty() ? msg::kNoDatabaseRegistered : msg::kDatabaseNotFound,
                          {whole.library});
  flt::Fail(TFERR_NO_LIBRARY);
}

void Directory::Create(const WholeData& whole) const {
  // Comes first, so that no directory is created for a validation that can't run.
  CheckLibrary(whole);
  if (!path_.empty() && flt::CreateDirRecursive(path_)) return;
  messages_.FltLogMessage(msg::kCannotCreateDatabase, {GetVDBPath()});
  flt::Fail(TFERR_FILE);
}

void Directory::Refuse(int32_t result) const {
  if (result == TFERR_VERSION) messages_.FltLogMessage(msg::kOlderDatabase, {GetVDBPath()});
  messages_.FltLogMessage(msg::kNoDatabaseFiles);
  flt::Fail(result);
}

std::string Directory::Read(const std::string& path, size_t most, uint32_t version) const {
  // With an empty path, the file name would be "/VDB" with its extension, in the root directory.
  // This case is treated like a missing file.
  std::optional<std::string> bytes = path_.empty() ? std::nullopt : flt::ReadFileStart(path, most);
  if (!bytes) Refuse(TFERR_NOT_FOUND);
  if (bytes->size() < sizeof version) Refuse(TFERR_FORMAT);
  if (ByteReader(BytesOf(*bytes)).U32() != version) Refuse(TFERR_VERSION);
  return std::move(*bytes);
}

void Directory::Load(ChkLksDataTree& tree) const {
  // Asks for one byte more than the file should have, so that a longer file doesn't pass for one
  // of the right size.
  const std::string wholeData = Read(WholeDataPath(), WholeData::kSize + 1, WholeData::kVersion);
  std::optional<WholeData> whole = WholeData::FromBytes(BytesOf(wholeData));
  if (!whole) Refuse(TFERR_FORMAT);
  tree.whole = std::move(*whole);
  // Save writes no VDB.DAT after a syntax check, so there is nothing more to read.
  if (tree.whole.syntaxOnly) return;
  try {
    // The string from Read lives until the end of this statement. That is long enough, because
    // TakeDatabase copies the texts into the tree.
    TakeDatabase(BytesOf(Read(DatabasePath(), SIZE_MAX, kDatabaseVersion)), BytesOf(wholeData), tree);
  } catch (const common::DamagedBytes&) {
    Refuse(TFERR_FORMAT);
  }
}

void Directory::LoadNames(ChkLksDataTree& tree) const {
  Load(tree);
  if (tree.whole.syntaxOnly) Refuse(TFERR_NOT_FOUND);
}

std::filesystem::file_time_type Directory::GetTime() const {
  std::error_code unknown;
  // The overload with an error code doesn't throw. If the file is missing, it returns the earliest
  // possible time.
  return std::filesystem::last_write_time(DatabasePath(), unknown);
}

void Directory::Write(const std::string& path, Bytes bytes) const {
  platform::Replacement file;
  int error = file.Begin(path);
  // An error skips the remaining steps, so Commit is called only when all bytes have been written.
  if (!error && !file.GetFile().WriteAt(0, bytes.data(), bytes.size())) error = file.GetFile().SystemError();
  if (!error) error = file.Commit();
  if (!error) return;
  messages_.FltLogMessage(msg::kWritingFailed, {path, messages_.FileErrorText(error)});
  flt::Fail(TFERR_FILE);
}

void Directory::Save(ChkLksDataTree& tree) const {
  const std::vector<uint8_t> wholeData = tree.whole.ToBytes();
  if (!tree.whole.syntaxOnly) Write(DatabasePath(), PutDatabase(tree, wholeData));
  Write(WholeDataPath(), wholeData);
}

void Directory::SaveToFixList(std::string_view extension, std::string_view text) const {
  text.empty() ? Delete(GetToFixPath(extension)) : Write(GetToFixPath(extension), BytesOf(text));
}

void Directory::Delete(const std::string& path) const {
  const int error = platform::DeleteFile(path);
  std::error_code ignored;
  // A file that didn't exist in the first place is no failure; only one that is still there is
  // reported.
  if (!error || !std::filesystem::exists(path, ignored)) return;
  messages_.FltLogMessage(msg::kWritingFailed, {path, messages_.FileErrorText(error)});
  flt::Fail(TFERR_FILE);
}

void Directory::Clear(std::string_view toFixExtension) const {
  if (path_.empty()) return;
  // Must be read before the file is deleted, because it holds the extension of the earlier to-fix
  // list. If that was TXT and the new one is FIX, both VDB.TXT and VDB.FIX are removed.
  const std::string earlier = flt::ReadFileStart(WholeDataPath(), WholeData::kSize).value_or("");
  Delete(WholeDataPath());
  Delete(DatabasePath());
  Delete(GetToFixPath(toFixExtension));
  if (const auto whole = WholeData::FromBytes(BytesOf(earlier))) Delete(GetToFixPath(whole->toFixExtension));
}

}  // namespace validate
