// Sends the content of a record, popup or header as filter codes. Infobases refer to styles and objects by
// ID, and filter codes by name. Popups and objects that the content refers to are sent as well.
#pragma once

#include <optional>

#include "filters/framework/infobase_reader/embedded_object_exporter.h"
#include "filters/framework/infobase_reader/hidden_text_tracker.h"
#include "filters/framework/infobase_reader/record_content.h"

namespace framework::infobase {

class FormattedTextExporter {
 public:
  // `depth` is the number of popups and notes that surround the content. Headers and footers count as well.
  FormattedTextExporter(InfobaseExportState& source, EmbeddedObjectExporter& objects,
                        const RecordContent& content, size_t depth = 0)
      : source_(source), objects_(objects), content_(content), depth_(depth) {
    // If the user may not export fields, text that is hidden by a field would become visible in the output.
    // So leave it out.
    if (source.options.omitsHiddenText || !source.allowsDefinitions)
      hidden_.emplace(source.infobase, content.Level());
  }

  // Sends the whole content, and ends all styles, links and formats that are still open.
  void SendContent();
  // Sends the text of a header, footer or named popup. If the text is damaged, sends only the part that can
  // be read.
  static void SendObjectText(InfobaseExportState& source, EmbeddedObjectExporter& objects, const tagTAVID& id,
                             size_t depth);

 private:
  void SendVisibleNode(const RecordContent::Node& node);
  void SendNode(const RecordContent::Node& node);
  void SendPlainCode(uint32_t code, uintptr_t firstArgument, uintptr_t secondArgument);
  void SendTabs(uint32_t count);
  void SendStyleCode(TFCODE code, const char* name, CharDefinition::Read read, const tagTAVID& id);
  void SendSpan(uint32_t token, bool isBegin, const tagTAVID& id);
  void SendCharStyle(const tagTAVID* id);
  void SendParaStyle(const tagTAVID& id);
  void SendNamedPosition(TFCODE code, ItemName::Get getName, const tagTAVID& id);
  void SendObject(const tagTAVID& id, uintptr_t placement);

  // The following functions are in links_and_popups.cpp. Those that return a bool report whether the writer
  // has begun a link.
  void SendLink(const tagTAVLINKA& link, const tagTAVID* style);
  bool BeginLink(const tagTAVLINKA& link, const char* style);
  bool BeginJump(const common::LinkData& link, const char* style);
  bool BeginQuery(const common::LinkData& link, const char* style);
  bool BeginObjectLink(const common::LinkData& link, const char* style);
  bool SendAsPopup(const tagTAVID& id, const char* name, const char* style);
  bool BeginLinkByName(const common::LinkData& link, const char* style);
  bool SendPopup(const tagTAVLINKA& link, const common::LinkData& data, const char* style);
  void SendNote(const tagTAVLINKA& note);
  void EndLink();
  bool LogDamagedItem(const char* itemType);

  InfobaseExportState& source_;
  EmbeddedObjectExporter& objects_;
  const RecordContent& content_;
  size_t depth_;
  std::optional<HiddenTextTracker> hidden_;  // exists only if hidden text is left out
  // The note that is held back until visible text follows in its paragraph, and the link that is held back
  // until it contains visible text.
  const RecordContent::Node* pendingNote_ = nullptr;
  const RecordContent::Node* pendingLink_ = nullptr;
  bool hasVisibleText_ = false, hasHiddenText_ = false;  // what the current paragraph has contained so far
  std::optional<ItemName> charStyle_;
  bool hasLink_ = false, hasCharFormat_ = false;
};

}  // namespace framework::infobase
