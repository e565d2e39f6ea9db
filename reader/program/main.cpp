/*
 * Starts the reader with its command line, without the program's name.
 */
#include "reader/shell/app/reader_startup.h"

int main(int count, char** arguments) {
  // With a count of 0, nothing is skipped, so the range is empty instead of reversed.
  return reader::shell::WinMain({arguments + (count > 0), arguments + count});
}
