// Writes what filters send to an infobase: converts their codes to definitions, objects and records.
#pragma once

#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "filters/framework/infobase_writer/link_encoder.h"
#include "filters/framework/infobase_writer/record_inserter.h"
#include "filters/framework/infobase_writer/style_and_metadata_writer.h"
#include "filters/framework/infobase_writer/text_writer_state.h"

namespace framework::infobase {

class ImportedDocumentWriter {
 public:
  struct Options {
    // The code that is processed instead of TF_RECORD_NEW, until TF_REMAP_RECORD_NEW specifies another code;
    // 0 for none.
    uint32_t recordCode = 0;
    // The code that is processed instead of TF_RECORD_NEW if the current record is still empty. If it is 0,
    // the filter continues in the empty record.
    uint32_t emptyRecordCode = TF_RECORD_NEW;
    bool mergesLevels = false;
    flt::ImportTarget target = flt::ImportTarget::kNewBook;
  };
  // If `proc` isn't null, the writer passes the records to it as tokens. Otherwise, it stores them in the
  // infobase, before all existing records.
  ImportedDocumentWriter(const FilterErrorLogger& host, tagTAV* infobase, const Options& options,
                         TXRPROC proc = nullptr, void* context = nullptr);

  // Prepares the output. Must be called first. Returns the manager's result. If this is an error, the caller
  // must log it.
  int32_t Start();
  // Writes a code and returns its result. After an error (a negative result), the writer is disabled: until
  // TF_ENABLE, it ignores all codes and returns the same error for them.
  int32_t WriteCode(TFCODE code, const void* data, uintptr_t number) noexcept;
  // Reports whether records can have this level. To find out, creates all levels that have been defined.
  bool AcceptsLevel(const char* name) noexcept;
  // Returns TFERR_IN_USE if records can't have this level because other users have the infobase open. Creates
  // nothing.
  int32_t CheckLevel(const char* name) noexcept;
  // Ends everything that is still open. If `title` isn't empty, it becomes the title of the infobase. Returns
  // the first error of the run, or 0. No codes may follow.
  int32_t FinishOutput(const char* title) noexcept;

 private:
  enum class Heading { kNoLevel, kAnnounced, kAutomatic, kCustom, kEnded };

  TextWriterState& Current() { return *contexts_.back(); }
  bool IsInRecords() const { return contexts_.size() == 1; }
  template <class Work>
  int32_t CatchExceptions(Work work) noexcept;
  int32_t Check(TFCODE code, const void* data, uintptr_t number);
  int32_t DispatchCode(TFCODE code, const void* data, uintptr_t number);
  int32_t ForwardCode(TFCODE code, const void* data, uintptr_t number);
  std::optional<int32_t> WriteDefinition(TFCODE code, const void* data, uintptr_t number);
  std::optional<int32_t> WriteObjectCode(TFCODE code, const void* data, uintptr_t number);
  int32_t PlaceObject(const char* className, const char* name, uintptr_t placement);

  // ---- Records (record_boundaries.cpp)
  std::optional<int32_t> WriteRecordCode(TFCODE code, const void* data, uintptr_t number);
  int32_t WriteRecordBreak(const char* levelName, const tagTAVID* id);
  int32_t BeginRecord(const char* levelName, const tagTAVID* id);
  void EndRecord();
  int32_t WriteNewLine();
  int32_t ApplyLevel(const char* name);
  void ProcessHeadingMark(uintptr_t mark);
  void EndHeading();
  void EndAutomaticHeading();
  int32_t AddRecordToGroup(const char* groupName, const tagTAVID* requestedId);

  // ---- Text and formats (formatted_text_writer.cpp)
  std::optional<int32_t> WriteTextCode(TFCODE code, const void* data, uintptr_t number);
  std::optional<int32_t> WriteFormatCode(TFCODE code, const void* data);
  std::optional<int32_t> WriteTableCode(TFCODE code, const void* data, uint32_t number);
  void EndParagraph();
  void BreakPage();
  int32_t FindNamedItem(decltype(&Tav_GetFieldIDA) getId, uint32_t kindTextId, const void* name,
                        tagTAVID* id);

  // ---- Links and separate texts, such as popups (links_and_popups.cpp)
  std::optional<int32_t> WriteLinkCode(TFCODE code, const void* data, uintptr_t number);
  std::optional<int32_t> WriteNestingCode(TFCODE code, const void* data, uintptr_t number);
  int32_t BeginLink(TFCODE code, const void* data, uintptr_t number);
  int32_t BeginNote(const FLTNOTE* note);
  int32_t BeginPopup(TextWriterState::Kind kind, const FLTNOTE& note, const tagTAVID& style);
  int32_t BeginObjectText(TextWriterState::Kind kind, const char* className, const char* name, uint32_t mode,
                          tagTAVID* id);
  int32_t BeginNamedPopup(const FLTNOTE& note, uint32_t mode);
  int32_t BeginOtherNamedPopup(const FLTNOTE& note);
  int32_t SetNamedPopupSize(const tagTAVID& id, const FLTNOTE& note);
  int32_t BeginInfobaseProperty(const char* propertyName, uint32_t mode);
  void BeginCapturedText(uintptr_t* handle);
  int32_t InsertCapturedText(uintptr_t handle);
  template <class Text>
  Text& Push(TextWriterState::Kind kind, std::unique_ptr<Text> sink);
  int32_t EndContext(TextWriterState::Kind kind);
  int32_t EndResource();
  int32_t Pop();

  const FilterErrorLogger& host_;
  tagTAV* infobase_;
  uint32_t emptyRecordCode_;
  PendingResult pendingResult_;
  std::optional<RecordInserter> output_;
  HeadingLevelWriter levels_;
  EmbeddedObjectWriter objects_;
  StyleAndMetadataWriter definitions_;
  LinkEncoder links_;

  // The records and any popups or other separate texts that are being written. The records are first, and the
  // current text is last.
  std::vector<std::unique_ptr<TextWriterState>> contexts_;
  RecordSink* records_;
  Heading heading_ = Heading::kNoLevel;
  bool nextHeadingIsCustom_ = false;
  std::vector<tagTAVID> groups_;
  std::string lastUnknownField_;  // name of the last field that could not begin because it isn't defined
  uint32_t recordCount_ = 0;
  bool isFromInfobase_ = false;  // whether an infobase has been read
  // Whether the next header or footer replaces both the existing header and the existing footer
  bool replacesPageLayout_;
  std::map<uintptr_t, std::string> captures_;
  uintptr_t lastCapture_ = 0;
  uint64_t replayedBytes_ = 0;  // size of all captured text that was inserted into the current record

  size_t disableCount_ = 0;
  int32_t currentError_ = 0, firstError_ = 0;
};

}  // namespace framework::infobase
