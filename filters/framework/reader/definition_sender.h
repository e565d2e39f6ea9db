// Sends all that an infobase holds beside its records.
#pragma once

#include <functional>

#include "filters/framework/reader/object_export.h"

namespace framework::infobase {

class DefinitionSender {
 public:
  DefinitionSender(Source& source, ObjectExport& objects)
      : source_(source), objects_(objects), infobase_(source.infobase), properties_(source.infobase) {}

  struct Scope {
    bool information = true;  // title, texts about the infobase, header and footer, its looks
    bool allObjects = false;  // else each goes when its first use is met
  };
  // Calls `begin` before the work that takes time.
  void SendDefinitions(Scope scope, const std::function<void()>& onBegin);
  // The groups that are not among these.
  void SendUnusedGroups(const IdSet& usedGroups);

 private:
  struct ExportedObject {
    ItemName name;
    ObjectExport::Kind kind;
  };
  using GetId = decltype(&Tav_GetLevelIDA);
  // Until `send` answers anything but 0.
  void SendEach(CreateIterator create, GetId getId,
                const std::function<int32_t(const char*, const tagTAVID&)>& send);

  void SendLevels();
  void SendDefaultPartition();
  void SendStyles();
  int32_t SendField(const char* name, const tagTAVID& id);
  void SendInformation();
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

  Source& source_;
  ObjectExport& objects_;
  tagTAV* infobase_;
  Properties properties_;
};

}  // namespace framework::infobase
