// Naming, copying and configuring a tool, for filters, chain filters, transforms and steps alike.
#pragma once

#include <optional>
#include <string>

#include "production/base/tools.h"

class QWidget;

namespace production {

// As the framework calls it: "Chain Filter".
std::string GetTypeName(const char* type);

// Asks for a name, makes a variant and shows its options. It answers the new key.
std::optional<std::string> AddVariant(QWidget* parent, const char* type, const Tool& tool,
                                      uint32_t captionId);
void RenameVariant(QWidget* parent, const char* type, const Tool& tool);

// The dialog of an import or export filter, for a new variant of it or for itself.
std::optional<std::string> AddFilter(QWidget* parent, const char* type, const Tool& filter);
void ConfigureFilter(QWidget* parent, const char* type, const Tool& filter);
// Its list of chain filters or transforms.
void ConfigureAttachedTools(QWidget* parent, const char* type, const Tool& filter, const char* kind);

}  // namespace production
