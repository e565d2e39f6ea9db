// Adds names to the validation database: all names that codes define, use or link to. The class follows the
// rules of the infobase writer. Names that the writer creates automatically are marked with kProvided. Names
// that it would reject, because they are used before they are defined, are marked with kUsedEarly.
#pragma once

#include "filters/kit/messages.h"
#include "validate/base/cross_reference_database.h"
#include "validate/document_scan/structure_checker.h"

namespace validate {

class CrossReferenceCollector {
 public:
  CrossReferenceCollector(const flt::Messages& messages, ChkLksDataTree& tree,
                          const StructureChecker& structure)
      : messages_(messages), tree_(tree), data_(tree.data), structure_(structure) {}

  // Records the names in a code. Returns the result for the reader that sent the code, or nullopt if the code
  // contains no name.
  std::optional<int32_t> RecordCode(const flt::Code& code);

 private:
  // The name of an object, with the family and the class to which the object belongs. If `className` is
  // empty, the object is looked up in all classes of the family.
  struct ObjectName {
    TFRC family;  // for names outside the object families, the record class itself
    std::string_view className, name;
  };

  // Defined in cross_reference_collector.cpp:
  bool RecordDefinition(const flt::Code& code);
  bool RecordUse(const flt::Code& code);
  bool RecordLink(const flt::Code& code);
  std::string_view RecordLinkStyle(const flt::Code& link);
  void RecordJump(const FLTJUMPLINK& link);
  void RecordQuery(const FLTQUERYLINK& link);
  void RecordPopupField(const char* field, const char* defaultField);
  void RecordChange(const flt::Code& code);

  void Add(std::string_view name, TFRC recordClass, uint32_t flags, uint32_t record);
  void AddNameAtPosition(std::string_view name, TFRC recordClass, uint32_t flags);
  void AddLongName(const char* name, TFRC recordClass);
  // Records the use of a name that must already be defined. If it isn't, its entry is marked with kUsedEarly.
  void UseDefinedName(std::string_view name, TFRC recordClass, uint32_t flags);
  bool Exists(std::string_view name, TFRC recordClass);
  // Returns the record class for links into another infobase, or nullopt if such links are not checked.
  std::optional<TFRC> HandleXlink(const LinkTarget& target, TFRC linkClass);

  // Defined in embedded_object_reference_collector.cpp:
  std::optional<int32_t> RecordObject(const flt::Code& code);
  int32_t DefineObject(const flt::Code& code, TFCODE definition);
  void RecordObjectLink(const FLTOBJECTLINK& link);
  void HandleObject(const ObjectName& object, uint32_t flags);
  TFRC FindRecordClass(const ObjectName& object);
  TFRC GetDefaultFamily() const { return data_.rules31 ? kVersion31Objects : kHandlerObjects; }
  // Returns the object that a code defines, renames, removes or inserts. `firstCode` is the first of the
  // codes for the same action, such as TF_DEFINE_BRIXA_OBJECT. The kinds of objects are in the same order for
  // each action, so the kind is the difference between the two codes.
  ObjectName GetObjectName(const flt::Code& code, TFCODE firstCode) const;

  flt::Messages messages_;
  ChkLksDataTree& tree_;
  const WholeData& data_;
  const StructureChecker& structure_;
  // Before a reader defines an object, it may ask whether the object can be stored. The object is recorded
  // when this question arrives, so a definition that follows must not record it again. This member contains
  // the code of the expected definition and the object's name.
  std::optional<std::pair<TFCODE, std::string>> lastQuestion_;
};

}  // namespace validate
