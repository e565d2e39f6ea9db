/*
 * Appends blocks of bytes to a temporary file and reads them back, and throws an exception if the
 * system reports a failure. The file doesn't record where blocks begin or end, so callers must
 * keep the offset from `Append` and the size.
 */
#include "engine/index/temporary_file.h"

#include "common/exception.h"
#include "engine/index/index_options.h"
#include "language/enu/strings.h"

namespace engine {

using common::CException;

uint64_t CIndexFile::Append(common::Bytes bytes) {
  if (!file_.IsOpen()) {
    const std::string mask = GetIndexTempPath() + "/ndx?????.ter";
    if (const int error = file_.Create(mask))
      CException::ThrowSystem(TAV_FAILED, error, msg::kCannotCreateTemporaryFile, {mask});
  }
  const uint64_t start = file_.GetSize();
  if (!file_.WriteAt(start, bytes.data(), bytes.size()))
    CException::ThrowSystem(TAV_FAILED, file_.SystemError(), msg::kDiskMayBeFull,
                            {bytes.size(), file_.GetPath()});
  return start;
}

void CIndexFile::Read(uint64_t offset, std::span<uint8_t> out) {
  // Reading fewer bytes than requested, for example beyond the end, is an error too.
  if (file_.ReadAt(offset, out.data(), out.size()) == out.size()) return;
  CException::ThrowSystem(
      TAV_FAILED, file_.SystemError(), msg::kCannotRead,
      {out.size(), static_cast<uint32_t>(offset >> 32), static_cast<uint32_t>(offset), file_.GetPath()});
}

}  // namespace engine
