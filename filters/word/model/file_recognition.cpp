#include "filters/word/model/file_recognition.h"

#include <algorithm>

#include "filters/word/model/document.h"
#include "platform/program_launcher.h"

namespace word {
namespace {

struct Start {
  uint16_t identifier = 0;
  bool isFastSaved = false;
};

// Returns the piece table of the Word 97 document with this header, or an empty string if the table can't be
// read.
std::string ReadPieceTable(const ole::CStorage& storage, std::string_view header) {
  LittleEndianReader in(header);
  const uint16_t flags = in.Skip(10).ReadU16();
  in.Skip(20);
  in.Skip(2 * in.ReadU16());
  in.Skip(4 * in.ReadU16());
  const uint32_t offset = in.Skip(2 + 8 * kPieces).ReadU32(), size = in.ReadU32();
  ole::SourcePtr table;
  if (storage.OpenStream(GetTableStreamName(flags), &table) != ole::kOk || size > table->Size()) return {};
  std::string pieces(size, '\0');
  return table->ReadAt(offset, pieces.data(), size) ? pieces : "";
}

// Reads the start of the stream "WordDocument", or of the file itself if it isn't a compound file.
Start ReadStart(const std::string& path) {
  ole::CStorage storage;
  ole::CStream stream;
  const ole::Result opened = storage.Construct(path) == ole::kOk ? stream.Construct(kMainStreamName, &storage)
                                                                 : stream.Construct(path);
  char header[512];
  if (opened != ole::kOk || stream.Read(header, sizeof header) != ole::kOk) return {};
  LittleEndianReader in({header, sizeof header});
  const uint16_t identifier = in.ReadU16(), flags = in.Skip(8).ReadU16();
  // Encrypted documents aren't treated as fast-saved, because they would then be left to LibreOffice.
  // LibreOffice can't read them either, and the readers here have a better message for this case.
  const bool isMarked = (flags & (kFastSaved | kEncrypted)) == kFastSaved;
  if (identifier == kWord97Identifier)
    return {identifier, isMarked && HasFastSavedChanges(ReadPieceTable(storage, {header, sizeof header}))};
  return {identifier, isMarked && (identifier == kWord2Identifier || identifier == kWord6Identifier)};
}

}  // namespace

std::string FindOffice() {
  return platform::FindProgram("soffice");
}

ISMYFILE RecognizeFile(const std::string& path, std::initializer_list<uint16_t> identifiers) {
  const Start start = ReadStart(path);
  const bool isMine =
      std::ranges::count(identifiers, start.identifier) > 0 && !(start.isFastSaved && !FindOffice().empty());
  return isMine ? ISMYFILE_YES : ISMYFILE_NO;
}

bool IsFastSaved(const std::string& path) {
  return ReadStart(path).isFastSaved;
}

bool HasFastSavedChanges(std::string_view pieces) {
  constexpr uint8_t kPieceTable = 2;  // the value 1 marks a block of format changes before the table
  LittleEndianReader in(pieces);
  if (in.ReadU8() != kPieceTable) return true;
  const PositionTable table(in.ReadBytes(in.ReadU32()), 8);
  for (size_t i = 0; table.Count() > 1 && i < table.Count(); ++i)
    if (LittleEndianReader(table.GetEntry(i)).Skip(6).ReadU16()) return true;
  return false;
}

}  // namespace word
