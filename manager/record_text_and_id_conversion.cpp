// Functions for locators, IDs, and record text outside an infobase.
#include <memory>
#include <vector>

#include "common/infobase_locator.h"
#include "common/record_text_parsing_and_serialization.h"
#include "common/unique_id_compression.h"
#include "manager/system.h"
#include "platform/path.h"

namespace manager {
namespace {

struct TxrWriter : tagTAVTXR {
  TxrWriter(tagTAVWRITE* target, common::SifMode mode) : sif(target, nullptr, mode) {}
  common::CWriteSIF sif;
};

std::vector<uint8_t> ReadAll(tagTAVREAD* reader) {
  constexpr uint32_t kBlock = 1024;
  std::vector<uint8_t> text;
  for (uint32_t read = kBlock; read == kBlock;) {
    const size_t end = text.size();
    text.resize(end + kBlock);
    read = std::min(reader->read(reader, text.data() + end, kBlock), kBlock);
    text.resize(end + read);
  }
  return text;
}

tagTAVTEXTPART MakePart(std::string_view text) {
  return {text.data(), static_cast<uint32_t>(text.size())};
}
std::string_view GetText(const tagTAVTEXTPART& part) {
  return part.text ? std::string_view(part.text, part.length) : std::string_view();
}

}  // namespace
}  // namespace manager

using namespace manager;

int32_t Tav_ReadTxr(tagTAVREAD* reader, TXRPROC proc, void* user) {
  return RunApiCallAnytime([&] { common::CReadSIF(proc, user, ReadAll(reader)); });
}

int32_t Tav_BeginWriteTxr(tagTAVWRITE* writer, tagTAVTXR** txr) {
  return Tav_BeginWriteTxrEx(writer, txr, 0);
}

int32_t Tav_BeginWriteTxrEx(tagTAVWRITE* writer, tagTAVTXR** txr, int32_t full) {
  return RunApiCallAnytime(
      [&] { *txr = new TxrWriter(writer, full ? common::SifMode::kFull : common::SifMode::kStored); });
}

int32_t Tav_WriteTxr(tagTAVTXR* txr, uint32_t token, uintptr_t a, uintptr_t b) {
  return RunApiCallAnytime([&] { GetObjectFromHandle<TxrWriter>(txr).sif.WriteTxr(token, a, b); });
}

int32_t Tav_EndWriteTxr(tagTAVTXR* txr) {
  return RunApiCallAnytime([&] {
    const std::unique_ptr<TxrWriter> writer(static_cast<TxrWriter*>(txr));
    if (writer) writer->sif.Finish();
  });
}

void* Tav_CompressID(void* buffer, const tagTAVID* id) {
  return common::Srv_CompressID(static_cast<uint8_t*>(buffer), *id);
}

// This function doesn't need the size of the buffer, because the compressed ID contains its own length. It
// has at most 17 bytes.
const void* Tav_DecompressID(const void* bytes, tagTAVID* id) {
  common::Bytes in(static_cast<const uint8_t*>(bytes), common::kMaxCompressedId);
  common::Srv_DecompressID(in, *id);
  return in.data();
}

int32_t Tav_SplitUILA(const char* locator, tagTAVUILPARTS* parts) {
  return RunApiCallAnytime([&] {
    const common::InfobaseLocator split = common::SplitUIL(locator);
    parts->server = MakePart(split.server);
    parts->second = MakePart(split.second);
    parts->third = MakePart(split.third);
    if (split.path.empty()) return;
    const platform::PathComponents path = platform::FindPathComponents(split.path);
    parts->drive = MakePart(path.drive);
    parts->directory = MakePart(path.directory);
    parts->fileName = MakePart(path.name);
    parts->extension = MakePart(path.extension);
  });
}

int32_t Tav_BuildUILA(const tagTAVUILPARTS* parts, char* buffer, uint32_t size, uint32_t* length) {
  return RunApiCallAnytime([&] {
    std::string locator = common::MergeUIL(
        {.server = GetText(parts->server), .second = GetText(parts->second), .third = GetText(parts->third)});
    locator += platform::CreatePath({GetText(parts->drive), GetText(parts->directory),
                                     GetText(parts->fileName), GetText(parts->extension)});
    const size_t copied = size > 0 ? locator.copy(buffer, size - 1) : 0;
    if (size > 0) buffer[copied] = 0;
    *length = static_cast<uint32_t>(copied);
  });
}
