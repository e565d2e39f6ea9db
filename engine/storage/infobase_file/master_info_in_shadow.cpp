// Stores what a shadow (a file with a reader's notes and changes) must know about its master, which is the
// infobase on which it is based. This information is stored under the name "psd":
//   offset  size
//        0     8  replica ID of the master
//        8     4  version of the master
//       12   512  path of the master
//      524   128  title of the master
#include <algorithm>
#include <cstring>

#include "common/byte_reader_and_writer.h"
#include "engine/storage/infobase_file/page_file_view.h"

namespace storage {

namespace {

constexpr char kShadowValue[] = "psd";
constexpr size_t kShadowPath = 512;
constexpr size_t kShadowTitle = 128;

// Writes a field of `size` bytes that contains the text and at least one zero. If the text is too long, it is
// truncated.
void WriteText(common::ByteWriter& out, std::string_view text, size_t size) {
  text = text.substr(0, std::min(size - 1, text.find('\0')));
  out.Append(text);
  out.AppendZeros(size - text.size());
}

std::string ReadText(common::ByteReader& in, size_t size) {
  const char* text = reinterpret_cast<const char*>(in.ReadBytes(size).data());
  return std::string(text, strnlen(text, size - 1));
}

}  // namespace

std::optional<ShadowInfo> CPageFileView::GetShadowInfo(CTransaction& transaction) {
  if (!transaction.GetCallbacks()) return {};
  const auto value = transaction.GetCallbacks()->ReadValue(kShadowValue);
  if (!value) return {};
  common::ByteReader in(*value);
  ShadowInfo info;
  info.masterReplica = in.ReadU64();
  info.masterVersion = in.ReadU32();
  info.masterPath = ReadText(in, kShadowPath);
  info.masterTitle = ReadText(in, kShadowTitle);
  return info;
}

void CPageFileView::UpdateShadowInfo(CTransaction& transaction, const ShadowInfo& info) {
  if (!transaction.GetCallbacks()) return;
  common::ByteWriter out;
  out.WriteU64(info.masterReplica);
  out.WriteU32(info.masterVersion);
  WriteText(out, info.masterPath, kShadowPath);
  WriteText(out, info.masterTitle, kShadowTitle);
  transaction.GetCallbacks()->SaveValue(kShadowValue, out.Get());
}

}  // namespace storage
