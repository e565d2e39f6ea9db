// Enters into the database what codes define, apply and link to. Where the infobase writer makes a name
// itself, or would refuse one, the entry says so.
#pragma once

#include "filters/kit/messages.h"
#include "validate/base/data_tree.h"
#include "validate/checking/structure.h"

namespace validate {

class Recorder {
 public:
  Recorder(const flt::Messages& messages, ChkLksDataTree& tree, const Structure& structure)
      : messages_(messages), tree_(tree), whole_(tree.whole), structure_(structure) {}

  // The answer to the code; none when it names nothing.
  std::optional<int32_t> Take(const flt::Code& code);

 private:
  // Where an object's name belongs. Without a class of objects: wherever in the family it is known.
  struct ObjectName {
    TFRC family;  // or the record class itself
    std::string_view className, name;
  };

  // recorder.cpp
  bool TakeDefinition(const flt::Code& code);
  bool TakeUse(const flt::Code& code);
  bool TakeLink(const flt::Code& code);
  std::string_view TakeLinkStyle(const flt::Code& link);
  void TakeJump(const FLTJUMPLINK& link);
  void TakeQuery(const FLTQUERYLINK& link);
  void TakePopupField(const char* given, const char* usual);
  void TakeChange(const flt::Code& code);

  void Add(std::string_view name, TFRC recordClass, uint32_t flags, uint32_t record);
  void AddPos(std::string_view name, TFRC recordClass, uint32_t flags);
  void AddLongName(const char* name, TFRC recordClass);
  // For a name that must be defined by now.
  void Use(std::string_view name, TFRC recordClass, uint32_t flags);
  bool Exists(std::string_view name, TFRC recordClass);
  // None when such links are not checked.
  std::optional<TFRC> HandleXlink(const LinkTarget& target, TFRC kind);

  // recorder_objects.cpp
  std::optional<int32_t> TakeObject(const flt::Code& code);
  int32_t DefineObject(const flt::Code& code, TFCODE definition);
  void TakeObjectLink(const FLTOBJECTLINK& link);
  void HandleObject(const ObjectName& object, uint32_t flags);
  TFRC FindClass(const ObjectName& object);
  TFRC UsualFamily() const { return whole_.rules31 ? kOlderObjects : kHandlerObjects; }
  // Of a code that defines, renames, removes or places objects, counted from that for those of handlers.
  ObjectName NameObject(const flt::Code& code, TFCODE first) const;

  flt::Messages messages_;
  ChkLksDataTree& tree_;
  const WholeData& whole_;
  const Structure& structure_;
  std::optional<std::pair<TFCODE, std::string>> asked_;  // the definition that would only repeat a question
};

}  // namespace validate
