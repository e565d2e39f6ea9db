// Determines the style and the stored data of a link from the filter code that begins it.
#pragma once

#include <map>
#include <optional>
#include <string>

#include "common/link_data.h"
#include "filters/framework/infobase/stored_link_query_converter.h"
#include "filters/framework/infobase_writer/embedded_object_writer.h"

namespace framework::infobase {

constexpr uint16_t kDefaultPopupSize = 2880;
constexpr uint16_t PopupSizeOrDefault(uint32_t size) {
  return size == 0 ? kDefaultPopupSize : static_cast<uint16_t>(size);
}

// All functions return 0 or an error code, which the writer returns to the filter. They log the reason for
// each error.
class LinkEncoder {
 public:
  LinkEncoder(const FilterErrorLogger& host, tagTAV* infobase, EmbeddedObjectWriter& objects)
      : host_(host),
        infobase_(infobase),
        objects_(objects),
        ownQueries_(host, infobase),
        otherQueries_(host, nullptr) {}

  // Finds the link style that the code specifies. If it specifies none, finds the default style for this type
  // of link, and creates it if necessary. If another user is creating the same style, a number is appended to
  // its name.
  int32_t FindStyle(TFCODE code, const void* data, uintptr_t number, tagTAVID* style);
  // Determines the data of a link. Supports all codes that begin a link, except for TF_POPUP_LINK and
  // TFX_TAVLINK.
  int32_t DescribeLink(TFCODE code, const void* data, uintptr_t number, common::LinkData* link);

  // Specifies the infobase from which the following links are copied. If they lead to files in its folder
  // that the folder of the new infobase doesn't contain, their full paths are stored.
  void SetSourceInfobase(tagTAV* source) { source_ = source; }

  // These functions find a destination, bookmark or field, and store its ID in `id`. If it doesn't exist,
  // they create it.
  int32_t FindOrAddDestination(const char* name, const tagTAVID* requestedId, tagTAVID* id);
  int32_t FindOrAddBookmark(const char* name, const tagTAVID* requestedId, tagTAVID* id);
  // If another user is creating the same field, `id` becomes empty, and the popup must be written without a
  // field.
  int32_t FindOrAddPopupField(const char* name, tagTAVID* id);

 private:
  template <class Block>
  bool SetOtherInfobase(const Block& block, common::LinkData* link);
  std::string GetNewLocator(const std::string& locator);
  int32_t DescribeJump(const FLTJUMPLINK& jumpLink, const tagTAVID* requestedId, common::LinkData* link);
  int32_t DescribeObject(const FLTOBJECTLINK& objectLink, common::LinkData* link);
  int32_t DescribeQuery(const FLTQUERYLINK& queryLink, common::LinkData* link);
  int32_t DescribeEndNote(const FLTQUERYNOTE& queryNote, common::LinkData* link);
  int32_t FindNamedPopup(const char* name, tagTAVID* id);
  int32_t FindObject(const char* className, const char* name, tagTAVID* id);

  const FilterErrorLogger& host_;
  tagTAV* infobase_;
  tagTAV* source_ = nullptr;  // see `SetSourceInfobase`
  EmbeddedObjectWriter& objects_;
  StoredLinkQueryConverter ownQueries_, otherQueries_;
  std::map<std::string, std::string> newLocators_;  // results of `GetNewLocator`
  // Jump destinations that were stored with a different name. The keys are the original names in lowercase.
  std::map<std::string, tagTAVID> renamedDestinations_;
  // Whether the log already says that a field was left out because another user is adding it.
  bool hasLoggedMissingField_ = false;
};

}  // namespace framework::infobase
