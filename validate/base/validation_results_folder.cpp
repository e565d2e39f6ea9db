// The format of VDB.DAT. Numbers have 32 bits, and checksums have 64. A string consists of its length and its
// bytes.
//
//   version, checksum of the VDB.VWD that was saved together with this file
//   path of the first source, path of the infobase, language of the infobase
//   number of record classes; for each class:
//     a byte that says how names are compared (Comparison), number of entries; for each entry:
//       name, applied, defined, referenced, flags
//       a byte with the number of positions (+ 128 if there were more than could be stored), positions
//   number of documents; for each document:
//     path, number of records before it
//   checksum of everything above
//
// A position is the number of a record. From 2^31 on, it stands for a document instead: 2^31 for the first
// one, and so on.
#include "validate/base/validation_results_folder.h"

#include <bit>

#include "filters/kit/filter.h"
#include "filters/kit/strings.enu.h"
#include "platform/code_page.h"
#include "platform/file_replacement.h"
#include "validate/validate.enu.h"

namespace validate {
namespace {

using common::ByteReader;
using common::Bytes;
using common::ByteWriter;

constexpr uint32_t kDatabaseVersion = 0x32424456;  // "VDB2"
constexpr char kOwnStore[] = "DOD4.DLL", kUsualExtension[] = "FIX";
constexpr size_t kMaxExtension = 15, kMinEntrySize = 21;
constexpr uint8_t kOverflow = 128;

Bytes BytesOf(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

void PutText(ByteWriter& out, std::string_view text) {
  out.WriteU32(static_cast<uint32_t>(text.size()));
  out.Append(text);
}

std::string_view TakeText(ByteReader& in) {
  const Bytes text = in.ReadBytes(in.ReadU32());
  return {reinterpret_cast<const char*>(text.data()), text.size()};
}

void PutTable(ByteWriter& out, CrossReferenceTable& table) {
  uint32_t count = 0;
  table.ForEachName([&](const CrossReferenceTable::Entry&) { ++count; });
  out.WriteU8(static_cast<uint8_t>(table.GetComparison()));
  out.WriteU32(count);
  table.ForEachName([&](const CrossReferenceTable::Entry& entry) {
    const VDBDATAITEM& item = entry.item;
    PutText(out, entry.name);
    for (const uint32_t word : {item.applied, item.defined, item.referenced, item.flags}) out.WriteU32(word);
    out.WriteU8(static_cast<uint8_t>(item.records.size() + (item.overflow ? kOverflow : 0)));
    for (const uint32_t record : item.records) out.WriteU32(record);
  });
}

CrossReferenceTable TakeTable(ByteReader& in) {
  CrossReferenceTable table(in.ReadU8() ? Comparison::kExact : Comparison::kAsNames);
  const uint32_t count = in.ReadU32();
  if (count > in.Remaining() / kMinEntrySize) throw common::DamagedBytes();
  table.ReserveNames(count);
  for (uint32_t i = 0; i < count; ++i) {
    VDBDATAITEM& item = table.Get(TakeText(in));
    for (uint32_t* word : {&item.applied, &item.defined, &item.referenced, &item.flags}) *word = in.ReadU32();
    const uint8_t records = in.ReadU8();
    item.overflow = records >= kOverflow;
    for (int left = records % kOverflow; left > 0; --left) item.AddRecord(in.ReadU32());
  }
  return table;
}

std::vector<uint8_t> PutDatabase(BDataTree& tree, Bytes wholeData) {
  ByteWriter out;
  out.WriteU32(kDatabaseVersion);
  out.WriteU64(ComputeFileChecksum(wholeData));
  PutText(out, tree.source);
  PutText(out, tree.infobase);
  out.WriteU32(tree.locale);
  out.WriteU32(static_cast<uint32_t>(tree.tables.size()));
  for (CrossReferenceTable& table : tree.tables) PutTable(out, table);
  out.WriteU32(static_cast<uint32_t>(tree.documents.GetAll().size()));
  for (const Documents::Document& document : tree.documents.GetAll()) {
    PutText(out, document.path);
    out.WriteU32(document.recordsBefore);
  }
  out.WriteU64(ComputeFileChecksum(out.Get()));
  return out.TakeBytes();
}

void TakeDatabase(Bytes bytes, Bytes wholeData, BDataTree& tree) {
  if (bytes.size() < sizeof(uint64_t)) throw common::DamagedBytes();
  const Bytes body = bytes.first(bytes.size() - sizeof(uint64_t));
  ByteReader in(body);
  in.ReadU32();
  if (ByteReader(bytes.subspan(body.size())).ReadU64() != ComputeFileChecksum(body) ||
      in.ReadU64() != ComputeFileChecksum(wholeData))
    throw common::DamagedBytes();
  tree.source = TakeText(in);
  tree.infobase = TakeText(in);
  tree.locale = in.ReadU32();
  tree.tables.clear();
  for (uint32_t left = in.ReadU32(); left > 0; --left) tree.tables.push_back(TakeTable(in));
  for (uint32_t left = in.ReadU32(); left > 0; --left) {
    const std::string_view path = TakeText(in);
    tree.documents.Add(std::string(path), in.ReadU32());
  }
  if (!in.AtEnd() || tree.tables.size() < kFirstAssignedClass) throw common::DamagedBytes();
}

}  // namespace

// All steps of the calculation are reversible. Therefore, a change within a single 8-byte word always changes
// the checksum.
uint64_t ComputeFileChecksum(Bytes bytes) {
  uint64_t sum = bytes.size();
  for (ByteReader in(bytes); !in.AtEnd();)
    sum = std::rotl((sum ^ (in.Remaining() >= sizeof sum ? in.ReadU64() : in.ReadU8())) * 0x9E3779B97F4A7C15,
                    29);
  return sum;
}

std::string GetToFixExtension(std::string_view requestedExtension) {
  while (requestedExtension.starts_with('.')) requestedExtension.remove_prefix(1);
  const bool isUsable =
      !requestedExtension.empty() && requestedExtension.find_first_of("/\\") == requestedExtension.npos &&
      !platform::EqualNoCase(requestedExtension, "VWD") && !platform::EqualNoCase(requestedExtension, "DAT");
  return std::string(isUsable ? requestedExtension.substr(0, kMaxExtension) : kUsualExtension);
}

std::string ValidationResultsFolder::GetToFixPath(std::string_view extension) const {
  return GetVDBPath() + "." + GetToFixExtension(extension);
}

void ValidationResultsFolder::CheckLibrary(const WholeData& data) const {
  if (data.syntaxOnly || platform::EqualNoCase(data.library, kOwnStore)) return;
  messages_.FltLogMessage(data.library.empty() ? msg::kNoDatabaseRegistered : msg::kDatabaseNotFound,
                          {data.library});
  flt::Fail(TFERR_NO_LIBRARY);
}

void ValidationResultsFolder::Create(const WholeData& data) const {
  CheckLibrary(data);
  if (!path_.empty() && flt::CreateDirRecursive(path_)) return;
  messages_.FltLogMessage(msg::kCannotCreateDatabase, {GetVDBPath()});
  flt::Fail(TFERR_FILE);
}

void ValidationResultsFolder::LogAndFail(int32_t result) const {
  if (result == TFERR_VERSION) messages_.FltLogMessage(msg::kOlderDatabase, {GetVDBPath()});
  messages_.FltLogMessage(msg::kNoDatabaseFiles);
  flt::Fail(result);
}

std::string ValidationResultsFolder::Read(const std::string& path, size_t maxSize, uint32_t version) const {
  std::optional<std::string> bytes = path_.empty() ? std::nullopt : flt::ReadFileStart(path, maxSize);
  if (!bytes) LogAndFail(TFERR_NOT_FOUND);
  if (bytes->size() < sizeof version) LogAndFail(TFERR_FORMAT);
  if (ByteReader(BytesOf(*bytes)).ReadU32() != version) LogAndFail(TFERR_VERSION);
  return std::move(*bytes);
}

void ValidationResultsFolder::Load(ChkLksDataTree& tree) const {
  const std::string wholeData = Read(WholeDataPath(), WholeData::kSize + 1, WholeData::kVersion);
  std::optional<WholeData> whole = WholeData::FromBytes(BytesOf(wholeData));
  if (!whole) LogAndFail(TFERR_FORMAT);
  tree.data = std::move(*whole);
  if (tree.data.syntaxOnly) return;
  try {
    TakeDatabase(BytesOf(Read(DatabasePath(), SIZE_MAX, kDatabaseVersion)), BytesOf(wholeData), tree);
  } catch (const common::DamagedBytes&) {
    LogAndFail(TFERR_FORMAT);
  }
}

void ValidationResultsFolder::LoadNames(ChkLksDataTree& tree) const {
  Load(tree);
  if (tree.data.syntaxOnly) LogAndFail(TFERR_NOT_FOUND);
}

std::filesystem::file_time_type ValidationResultsFolder::GetTime() const {
  std::error_code unknown;
  return std::filesystem::last_write_time(DatabasePath(), unknown);
}

void ValidationResultsFolder::Write(const std::string& path, Bytes bytes) const {
  platform::FileReplacement file;
  int error = file.Begin(path);
  if (!error && !file.GetFile().WriteAt(0, bytes.data(), bytes.size())) error = file.GetFile().SystemError();
  if (!error) error = file.Commit();
  if (!error) return;
  messages_.FltLogMessage(msg::kWritingFailed, {path, messages_.FileErrorText(error)});
  flt::Fail(TFERR_FILE);
}

void ValidationResultsFolder::Save(ChkLksDataTree& tree) const {
  const std::vector<uint8_t> wholeData = tree.data.ToBytes();
  if (!tree.data.syntaxOnly) Write(DatabasePath(), PutDatabase(tree, wholeData));
  Write(WholeDataPath(), wholeData);
}

void ValidationResultsFolder::SaveToFixList(std::string_view extension, std::string_view text) const {
  if (text.empty())
    Delete(GetToFixPath(extension));
  else
    Write(GetToFixPath(extension), BytesOf(text));
}

void ValidationResultsFolder::Delete(const std::string& path) const {
  const int error = platform::DeleteFile(path);
  std::error_code ignored;
  if (!error || !std::filesystem::exists(path, ignored)) return;
  messages_.FltLogMessage(msg::kWritingFailed, {path, messages_.FileErrorText(error)});
  flt::Fail(TFERR_FILE);
}

void ValidationResultsFolder::Clear(std::string_view toFixExtension) const {
  if (path_.empty()) return;
  const std::string earlier = flt::ReadFileStart(WholeDataPath(), WholeData::kSize).value_or("");
  Delete(WholeDataPath());
  Delete(DatabasePath());
  Delete(GetToFixPath(toFixExtension));
  if (const auto whole = WholeData::FromBytes(BytesOf(earlier))) Delete(GetToFixPath(whole->toFixExtension));
}

}  // namespace validate
