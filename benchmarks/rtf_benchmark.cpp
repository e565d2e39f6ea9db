// Compares reading 20,000 formatted paragraphs in RTF with unrtf, and writing them with reading them
#include "formatted_text.h"

int main() {
  CompareFilter("rtfio", 20'000, {.command = "unrtf --text", .package = "unrtf"});
}
