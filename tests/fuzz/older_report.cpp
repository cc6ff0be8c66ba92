// Any older report is refused, or opens, prints with its saved data and is saved without harm. Damage to
// compressed bytes seldom gets beyond them. So the input has the saved data expanded, in records whose tags
// are marked.
#include "framework/compressed_records.h"
#include "framework/files/memory_file.h"
#include "platform/window/script.h"
#include "support/folder.h"
#include "support/orders_report.h"
#include "whole_report.h"

using namespace vr;

namespace {

constexpr uint16_t kExpandedMark = 0x8000;

// What stands behind the last whole record stays as it is.
std::string withCompressedRecords(std::string_view bytes) {
  auto* written = new QMMemFile;
  QMTLVDiskFile records{std::unique_ptr<QMFileBase>(written)};
  QMTLVDiskFile input(std::make_unique<QMMemFile>(std::string(bytes)));
  uint16_t tag = 0;
  std::string data;
  size_t read = 0;
  for (; !input.ReadRecord(tag, data); read += 4 + data.size()) {
    QMMemFile expanded(data);
    if (tag > kExpandedMark)
      static_cast<void>(CompressToRecords(records, tag - kExpandedMark, expanded));
    else
      static_cast<void>(records.WriteRecord(tag, data));
  }
  return written->GetBytes() + std::string(bytes.substr(read));
}

}  // namespace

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
