// Writes flat files. An output consists of the flat file with the text, a definition file next to it, and a
// file for each object.
#pragma once

#include <vector>

#include "filters/flat_file/writing/embedded_object_file_paths.h"
#include "filters/flat_file/writing/markup_tag_formatter.h"
#include "filters/flat_file/writing/text_output_file.h"
#include "filters/kit/character_and_paragraph_formats.h"
#include "filters/kit/filter.h"

namespace flat {

class ToTMF final : public flt::CToFilter {
 public:
  explicit ToTMF(const flt::FilterStartInfo& start);

  int32_t Open(const std::string& name) override;
  int32_t WriteCode(const flt::Code& code) override;
  int32_t Close() override;

 private:
  struct File {
    explicit File(const flt::Messages& messages) : out(messages) {}
    // The final path, and the path that is used until the output is complete.
    std::string path, temporaryPath;
    TextOutputFile out;
  };

  // An open table. The code for a table or cell must be written before its content, but the writer may
  // receive the format only after the content. In this case, it stores the content here until it knows the
  // format.
  struct Table {
    uint32_t flags;  // bits of FLTTABLE_*
    bool isPending;
    std::string content;
    enum { kNoRow, kNoCell, kFirstCellBegunByText, kCellPending, kCellWritten } state = kNoRow;
    std::string cellContent;
    bool isHeaderRow = false;
    // What the writer has begun by itself because of FLTTABLE_AUTOMATIC. As long as this row and cell are
    // empty, codes that begin a row or cell refer to them, and don't begin further ones.
    enum { kNothing, kCell, kRowAndCell } automatic = kNothing;

    bool IsAutomatic() const {
      return (flags & (FLTTABLE_AUTOMATIC | FLTTABLE_NO_BREAKS)) == FLTTABLE_AUTOMATIC;
    }
    bool IsCellPending() const { return state == kFirstCellBegunByText || state == kCellPending; }
  };

  // A text that is being written: the text of the records, or a separate one such as a popup, a note or a
  // header.
  struct Content {
    TFCODE end;  // the filter code that ends this text
    uint32_t excluded;
    std::string endText;
    // True for a description of the infobase in files for version 3.1. Such a text is written to the
    // definition file, in quotation marks.
    bool isQuoted = false;
    flt::CFltChar format;
    TFCODE recordCode = TF_NONE;  // if this isn't TF_NONE, it is processed instead of TF_RECORD_NEW
    uint32_t rejectedNotes = 0;
    std::optional<Table> table;
  };

  // ---- Files, text and links (export_filter.cpp)
  int32_t BeginFile(File& file, const std::string& path, std::string_view type);
  int32_t GetFailure() const {
    return flat_.out.GetResult() ? flat_.out.GetResult() : definitions_.out.GetResult();
  }
  int32_t DispatchCode(const flt::Code& code);
  int32_t Write(std::string_view bytes) { return Write(bytes, contents_.size(), true); }
  int32_t Write(std::string_view bytes, size_t contentDepth, bool intoCell);
  void WriteBanner(File& file, uint32_t bannerTextId);
  int32_t EndFile(File& file);
  std::string FormatOptionalId(const tagTAVID* id, std::string_view separator = ",") const;

  int32_t WriteRecord(const flt::Code& code);
  int32_t WriteHeadingMark(uintptr_t mark);
  int32_t Text(std::string_view text);
  int32_t Comment(std::string_view comment);
  int32_t WriteCharacterFormat(const tagTAVCHARA& format);
  int32_t WriteFormatChanges(const tagTAVCHARA& changes);
  int32_t Link(const flt::Code& code);
  int32_t PlaceObject(const flt::Code& code);
  int32_t WritePopup(const flt::Code& code);
  int32_t Note(const flt::Code& code);
  int32_t BeginCapturedText(uintptr_t* handle);
  int32_t Section(const flt::Code& code);
  int32_t EndContent(TFCODE end);
  int32_t WriteInfobaseProperty(CodeWord word, const std::string& parameters, uintptr_t mode);

  // ---- Tables (table_tag_writer.cpp)
  int32_t WriteTableCode(const flt::Code& code);
  void BeginTable(const flt::Code& code);
  void BeginRow(bool isHeader);
  void BeginCell(const tagTAVCELL* format, uintptr_t attributes);
  void EnsureCell();
  void WriteCell(const tagTAVCELL* format, uintptr_t attributes);
  void EndCell();
  void EndTable(const tagTAVTABLE* format);

  // ---- Definitions and objects (style_and_metadata_writer.cpp)
  int32_t WriteDefinition(const flt::Code& code);
  int32_t WriteDefinitionCode(std::optional<uint32_t> bannerTextId, const std::string& code);
  void EndLevelList();
  int32_t DefineCharacterStyle(uint32_t bannerTextId, const std::string& codeStart,
                               const tagFLTCHARPARADEF& definition);
  int32_t DefineParagraphStyle(const flt::Code& code);
  int32_t DefineField(const flt::Code& code);
  int32_t DefineFont(const flt::Code& code);
  int32_t DefineHitList(const flt::Code& code);
  int32_t WriteRenameOrRemoveCode(const flt::Code& code);
  int32_t ChooseObjectFile(const flt::Code& query);
  int32_t DefineObject(const flt::Code& code);
  int32_t DefineProperty(const flt::Code& code);
  std::string GetFinalPath(std::string_view temporaryPath) const;
  std::string FormatFilePath(std::string_view temporaryPath) const;

  const MarkupTagFormatter formatter_;
  const bool isVersion31_, isStyleSheet_, hasDefinitions_;
  const bool writesRecordIds_, writesIds_, writesComments_, writesInclude_, writesFullPaths_;
  const std::string folderExtension_;

  File flat_, definitions_;
  EmbeddedObjectFilePaths objects_;
  // The path of the last object's file. It is stored here because the filter that writes the object has a
  // pointer to it.
  std::string objectPath_;
  std::set<uint32_t> banners_;
  // The texts that are being written; the last one is inside the others. Empty while no output is open.
  std::vector<Content> contents_;
  uint32_t disableCount_ = 0;
  uintptr_t lastCapture_ = 0;
  bool hasRecords_ = false, isHeadingAnnounced_ = false, isLevelListOpen_ = false;
  HeadingState heading_;
};

constexpr char kLineEnd[] = "\r\n";

}  // namespace flat
