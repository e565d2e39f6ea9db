// Sends everything in an infobase except for its records, such as levels, styles, fields and information.
#pragma once

#include <functional>

#include "filters/framework/infobase/properties_and_name_lists.h"
#include "filters/framework/infobase_reader/embedded_object_exporter.h"

namespace framework::infobase {

class StyleAndMetadataExporter {
 public:
  StyleAndMetadataExporter(InfobaseExportState& source, EmbeddedObjectExporter& objects)
      : source_(source), objects_(objects), infobase_(source.infobase), properties_(source.infobase) {}

  struct Scope {
    bool information = true;  // the title, header, footer, description and appearance of the infobase
    // Whether all objects are sent together with the definitions. Otherwise, each object is sent when it is
    // first used.
    bool allObjects = false;
  };
  // Sends the definitions. Calls `onBegin` before the part that can take long, so that the caller can show
  // the progress.
  void SendDefinitions(Scope scope, const std::function<void()>& onBegin);
  // Sends the definitions of all groups that aren't in `usedGroups`.
  void SendUnusedGroups(const IdSet& usedGroups);

 private:
  struct ExportedObject {
    ItemName name;
    EmbeddedObjectExporter::Kind kind;
  };
  using GetId = decltype(&Tav_GetLevelIDA);
  // Calls `send` for each item, such as a style, that the iterator returns. Stops if `send` returns an error
  // other than TFERR_NOT_REDEFINED.
  void SendEachItem(CreateIterator createIterator, GetId getId,
                    const std::function<int32_t(const char*, const tagTAVID&)>& send);

  void SendLevels();
  void SendDefaultPartition();
  void SendStyles();
  int32_t SendField(const char* name, const tagTAVID& id);
  void SendInfobaseProperties();
  void SendPlainText(std::string_view text);
  void SendHitList();
  void SendFont();
  void SendOtherProperties();
  void SendTitlePage();
  void SendWallpapers();
  std::optional<ExportedObject> ExportObject(const tagTAVID& id);
  void SendNamedPopups();
  void SendPageLayout(const char* name, TFCODE begin, TFCODE end);
  void SendObjectText(const tagTAVID& id, TFCODE end);

  InfobaseExportState& source_;
  EmbeddedObjectExporter& objects_;
  tagTAV* infobase_;
  Properties properties_;
};

}  // namespace framework::infobase
