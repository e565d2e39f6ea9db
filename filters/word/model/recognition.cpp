/*
 * Decides from the first 12 bytes of a file whether a filter should read it. `ReadStart` gets the
 * identifier and the flags, and `Recognise` accepts the file if the caller lists the identifier,
 * unless the file is fast-saved and `FindOffice` finds a program for it.
 */
#include "filters/word/model/recognition.h"

#include <algorithm>

#include "filters/word/model/document.h"
#include "platform/program.h"

namespace word {
namespace {

struct Start {
  uint16_t identifier = 0, flags = 0;
};

// Of the stream "WordDocument", or of a plain file.
Start ReadStart(const std::string& path) {
  ole::CStorage storage;
  ole::CStream stream;
  // A file that isn't a compound file is opened as a plain stream. If that or the read fails, both
  // members stay 0, which doesn't count as fast-saved.
  const ole::Result opened = storage.Construct(path) == ole::kOk ? stream.Construct(kMainStreamName, &storage)
                                                                 : stream.Construct(path);
  char start[12];
  if (opened != ole::kOk || stream.Read(start, sizeof start) != ole::kOk) return {};
  Cursor in({start, sizeof start});
  const uint16_t identifier = in.U16();
  // The flags are at byte 10: 2 bytes of identifier and 8 skipped ones precede them.
  return {identifier, in.Skip(8).U16()};
}

// Nobody reads an encrypted one, which the readers here say best.
bool IsFastSaved(const Start& start) {
  const auto [identifier, flags] = start;
  return (identifier == kWord2Identifier || identifier == kWord6Identifier ||
          identifier == kWord97Identifier) &&
         (flags & (kFastSaved | kEncrypted)) == kFastSaved;
}

}  // namespace

std::string FindOffice() {
  return platform::FindProgram("soffice");
}

ISMYFILE Recognise(const std::string& path, std::initializer_list<uint16_t> identifiers) {
  const Start start = ReadStart(path);
  // The search for the program runs only for fast-saved files with a matching identifier.
  const bool isMine =
      std::ranges::count(identifiers, start.identifier) > 0 && !(IsFastSaved(start) && !FindOffice().empty());
  return isMine ? ISMYFILE_YES : ISMYFILE_NO;
}

bool IsFastSaved(const std::string& path) {
  return IsFastSaved(ReadStart(path));
}

}  // namespace word
