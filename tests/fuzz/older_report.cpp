// Any older report is refused, or opens, prints with its saved data and is saved without harm. Damage to
// compressed bytes seldom gets beyond them. So the input has the saved data expanded (expanded_records.h).
#include "expanded_records.h"
#include "platform/window/script.h"
#include "support/folder.h"
#include "support/orders_report.h"
#include "whole_report.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const TestFolder folder("/dev/shm");  // Storages wait for the disk whenever they commit.
  writeFile(folder / "old.rpt", withCompressedRecords({reinterpret_cast<const char*>(data), size}));
  DialogScript::answer("No box has this text", IDOK);  // With a script waiting, no message box waits.
  try {
    OpenReport report(folder / "old.rpt");
    static_cast<void>(report.document().SaveToFile(folder / "current.rpt", true));
    report.job().parameterPrompting = false;
    report.printTo(folder / "old.pdf");
  } catch (const std::runtime_error&) {
    // It is damaged, or its tables are missing.
  }
  DialogScript::failures();
  return 0;
}
