// Sends collected content as codes: with names in place of IDs, and with the popups and objects that it
// refers to.
#pragma once

#include <optional>

#include "filters/framework/reader/content.h"
#include "filters/framework/reader/hidden_text.h"
#include "filters/framework/reader/object_export.h"

namespace framework::infobase {

class ContentSender {
 public:
  // `depth` is the number of popups and notes around the content; a header counts as one.
  ContentSender(Source& source, ObjectExport& objects, const RecordContent& content, size_t depth = 0)
      : source_(source), objects_(objects), content_(content), depth_(depth) {
    // Text that a field hides would show where the fields can't go along.
    if (source.options.omitsHiddenText || !source.allowsDefinitions)
      hidden_.emplace(source.infobase, content.Level());
  }

  // Ends with no style, link or format open.
  void SendContent();
  // What a header, footer or named popup holds. Of damaged text, what could be read is sent.
  static void SendObjectText(Source& source, ObjectExport& objects, const tagTAVID& id, size_t depth);

 private:
  void SendVisible(const RecordContent::Node& node);
  void SendNode(const RecordContent::Node& node);
  void SendPlainCode(uint32_t code, uintptr_t a, uintptr_t b);
  void SendTabs(uint32_t count);
  void SendStyleCode(TFCODE code, const char* name, CharDefinition::Read read, const tagTAVID& id);
  void SendSpan(uint32_t token, bool isBegin, const tagTAVID& id);
  void SendCharStyle(const tagTAVID* id);
  void SendParaStyle(const tagTAVID& id);
  void SendNamedPosition(TFCODE code, ItemName::Get getName, const tagTAVID& id);
  void SendObject(const tagTAVID& id, uintptr_t placement);

  // links.cpp. Those with a result say whether the writer has begun a link.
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
  bool LogDamage(const char* type);

  Source& source_;
  ObjectExport& objects_;
  const RecordContent& content_;
  size_t depth_;
  std::optional<HiddenTextTracker> hidden_;              // set when hidden text is left out
  const RecordContent::Node* pendingNote_ = nullptr;     // waits until its paragraph shows text
  const RecordContent::Node* pendingLink_ = nullptr;     // waits until it shows text itself
  bool hasVisibleText_ = false, hasHiddenText_ = false;  // of the paragraph, so far
  std::optional<ItemName> charStyle_;
  bool hasLink_ = false, hasCharFormat_ = false;
};

}  // namespace framework::infobase
