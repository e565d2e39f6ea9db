// Enters into the database what codes define, apply and link to. Where the infobase writer makes a name
// itself, or would refuse one, the entry says so.
#pragma once

#include "filters/kit/messages.h"
#include "validate/base/data_tree.h"
#include "validate/checking/structure.h"

namespace validate {

class NameRecorder {
 public:
  NameRecorder(const flt::Messages& messages, ChkLksDataTree& tree, const StructureChecker& structure)
      : messages_(messages), tree_(tree), data_(tree.data), structure_(structure) {}

  // The answer to the code; none when it names nothing.
  std::optional<int32_t> RecordCode(const flt::Code& code);

 private:
  // Where an object's name belongs. Without a class of objects: wherever in the family it is known.
  struct ObjectName {
    TFRC family;  // or the record class itself
    std::string_view className, name;
  };

  // recorder.cpp
  bool RecordDefinition(const flt::Code& code);
  bool RecordUse(const flt::Code& code);
  bool RecordLink(const flt::Code& code);
  std::string_view RecordLinkStyle(const flt::Code& link);
  void RecordJump(const FLTJUMPLINK& link);
  void RecordQuery(const FLTQUERYLINK& link);
  void RecordPopupField(const char* field, const char* defaultField);
  void RecordChange(const flt::Code& code);

  void Add(std::string_view name, TFRC recordClass, uint32_t flags, uint32_t record);
  void AddPos(std::string_view name, TFRC recordClass, uint32_t flags);
  void AddLongName(const char* name, TFRC recordClass);
  // For a name that must be defined by now.
  void UseDefinedName(std::string_view name, TFRC recordClass, uint32_t flags);
  bool Exists(std::string_view name, TFRC recordClass);
  // None when such links are not checked.
  std::optional<TFRC> HandleXlink(const LinkTarget& target, TFRC kind);

  // recorder_objects.cpp
  std::optional<int32_t> RecordObject(const flt::Code& code);
  int32_t DefineObject(const flt::Code& code, TFCODE definition);
  void RecordObjectLink(const FLTOBJECTLINK& link);
  void HandleObject(const ObjectName& object, uint32_t flags);
  TFRC FindRecordClass(const ObjectName& object);
  TFRC DefaultFamily() const { return data_.rules31 ? kVersion31Objects : kHandlerObjects; }
  // Of a code that defines, renames, removes or places objects, counted from that for those of handlers.
  ObjectName GetObjectName(const flt::Code& code, TFCODE firstCode) const;

  flt::Messages messages_;
  ChkLksDataTree& tree_;
  const WholeData& data_;
  const StructureChecker& structure_;
  std::optional<std::pair<TFCODE, std::string>>
      lastQuestion_;  // the definition that would only repeat a question
};

}  // namespace validate
