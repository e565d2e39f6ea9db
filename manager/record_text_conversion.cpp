// Functions for record text outside an infobase, and for IDs in the short form that record text contains.
#include <memory>
#include <vector>

#include "common/record_text_parsing_and_serialization.h"
#include "common/unique_id_compression.h"
#include "manager/system.h"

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
