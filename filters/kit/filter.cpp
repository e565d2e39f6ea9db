/*
 * Turns exceptions into error codes and runs the life cycle of a writer's output file. Opening
 * chooses a temporary path if the session has a draft and then begins the file, WriteCode filters
 * what reaches the derived class, and closing ends the file. While writing and closing, an error
 * kept in out_ takes precedence over the result of the derived class.
 */
#include "filters/kit/filter.h"

#include <new>

#include "filters/kit/strings.enu.h"
#include "platform/file_transaction.h"

namespace flt {

int32_t HandleCurrentException(tagTOOLSESSION* tool) noexcept {
  try {
    // Rethrowing lets the catch clauses sort the exception by type. std::bad_alloc must come
    // before its base class std::exception.
    throw;
  } catch (const Failure& failure) {
    return failure.result;
  } catch (const std::bad_alloc&) {
    return TFERR_MEMORY;
  } catch (const std::exception& failure) {
    // Copying the text can itself run out of memory, and an exception that leaves this noexcept
    // function would end the program.
    try {
      if (tool) tool->reason = failure.what();
    } catch (const std::bad_alloc&) {
      return TFERR_MEMORY;
    }
    return TFERR_GENERAL;
  } catch (...) {
    return TFERR_GENERAL;
  }
}

int32_t CFromFilter::WriteChar(char character) const {
  // Without the cast, bytes from 0x80 up would be negative where char is signed, and would be
  // refused.
  return static_cast<unsigned char>(character) < ' ' ? TFERR_REFUSED : next_(TF_TEXT, &character, 1);
}

void CFromFilter::WriteRecordNew(const char* level, uint32_t percent) const {
  SendStatus(percent);
  WriteRecordNew(level);
}

int32_t CToFilter::GetTemporaryPath(const std::string& path, std::string* temporaryPath) const {
  *temporaryPath = path;
  const int error = Session()->draft ? Session()->draft->AddFile(path, temporaryPath) : 0;
  if (!error) return 0;
  FltLogMessage(msg::kCannotOpenFile, {path, FileErrorText(error)});
  return TFERR_FILE;
}

int32_t FileWriter::Open(const std::string& path) {
  std::string place;
  int32_t result = GetTemporaryPath(path, &place);
  if (!result) result = out_.Open(place, path);
  return result ? result : Start(path);
}

int32_t FileWriter::OpenStream(uikit::IZRStream& stream) {
  out_.Attach(&stream);
  return Start("");
}

int32_t FileWriter::Start(const std::string& path) {
  // An unmatched TF_DISABLE in one part of a split output must not silence the next part.
  disableCount_ = 0;
  int32_t result = CatchExceptions(Tool(), [&] { return BeginFile(path); });
  if (!result) result = out_.GetResult();
  if (result) out_.Attach(nullptr);
  return result;
}

int32_t FileWriter::WriteCode(const Code& code) {
  if (out_.GetResult()) return out_.GetResult();
  switch (code.code) {
    case TF_NONE:
      return 0;
    case TF_STATUS_UPDATE:
      return TavFltWriteCode(code);
    case TF_DISABLE:
      ++disableCount_;
      return 0;
    case TF_ENABLE:
      // A surplus TF_ENABLE leaves the count at 0. The count is unsigned, so it would otherwise
      // wrap around and later codes would be skipped.
      disableCount_ -= disableCount_ > 0;
      return 0;
    default:
      break;
  }
  if (disableCount_) return 0;
  if (!out_.IsOpen()) return TFERR_REFUSED;
  if (const int32_t missing = code.CheckArguments()) return missing;
  const int32_t result = Write(code);
  return out_.GetResult() ? out_.GetResult() : result;
}

int32_t FileWriter::Close() {
  if (!out_.IsOpen()) return out_.GetResult();
  const int32_t result = CatchExceptions(Tool(), [&] { return EndFile(); });
  return out_.Close() ? out_.GetResult() : result;
}

}  // namespace flt
