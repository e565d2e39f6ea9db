// The dialogs in which users manage their builds and their variants of tools. Every change is stored
// immediately.
#pragma once

#include "infobase_builder/builds/build.h"

class QWidget;

namespace production {

void ConfigureBuilds(QWidget* parent, BuildList& builds);
void ConfigureSteps(QWidget* parent);
void ConfigureFilters(QWidget* parent);

}  // namespace production
