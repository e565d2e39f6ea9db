// The base class for tests of the object pane. It opens a pane of 400 by 300 pixels with an empty infobase,
// and records the events that the pane reports.
#pragma once

#include <gmock/gmock.h>

#include <map>

#include "controls/document/testing/sample_infobase.h"
#include "controls/picture_and_object_pane.h"
#include "platform/desk/testing/ui_driver.h"
#include "platform/ole/testing/samples.h"

namespace controls {

using namespace desk;
using namespace desk::test;
using namespace ole::test;
using document::RequireSuccess;
using testing::Contains;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::IsEmpty;

class PaneTest : public DeskTest {
 protected:
  using Properties = std::map<std::string, std::string>;

  PaneTest() {
    document::RegisterTestPictures();
    if (ZrCtrl_Initialize(0x409) != 0) throw std::runtime_error(ZrCtrl_GetErrorA());
    infobase_ = sample_.emplace("sample.tav").infobase;
    window_ = Open(kObjectClass);
    Object_SetEventHandler(window_, HandleEvent, this);
  }
  ~PaneTest() override { Stop(); }

  void Stop() {
    Wnd_Destroy(window_);
    sample_.reset();
    ZrCtrl_Terminate();
  }

  static int32_t HandleEvent(void* user, uint32_t code, uintptr_t first, uintptr_t second) {
    static_cast<PaneTest*>(user)->events_[code] = first + second;
    return 0;
  }

  // Returns the properties that are stored with an embedded object. The format is 1 for an OLE 1 stream and 2
  // for a compound file.
  static Properties MakeOleProperties(char format = 1) {
    return {{"VERSION", {'\0', format}}, {"LINKED", {'\0'}}, {"ICONIC", {'\0'}}};
  }

  tagTAVID Store(const std::string& bytes, const Properties& properties = MakeOleProperties(),
                 std::string name = "", const char* className = "Ole") {
    if (name.empty()) name = "stored" + std::to_string(++storedCount_);
    tagTAVID id;
    tagTAVOBJECT* object = nullptr;
    RequireSuccess(
        Tav_CreateObjectA(infobase_, className, name.c_str(), TAVOBJECT_REPLACE, nullptr, &id, &object));
    RequireSuccess(Tav_WriteObject(object, bytes.data(), static_cast<uint32_t>(bytes.size())));
    RequireSuccess(Tav_CloseObject(object));
    for (const auto& [key, value] : properties)
      RequireSuccess(Tav_WritePropertyA(infobase_, &id, 1, key.c_str(), value.data(),
                                        static_cast<uint32_t>(value.size())));
    return id;
  }

  int32_t ShowObject(const tagTAVID& id) { return Object_SetInfobase(window_, infobase_, &id); }

  std::optional<document::SampleInfobase> sample_;
  tagTAV* infobase_;
  ZWND window_;
  std::map<uint32_t, uintptr_t> events_;  // the last value of each event
  int storedCount_ = 0;
};

}  // namespace controls
