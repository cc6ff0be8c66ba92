// Any bytes are read as a stored table source of each kind without harm. What was read can be laid out, and
// is written so that it can be read again.
#include <cstdlib>

#include "framework/files/memory_file.h"
#include "framework/files/tlv_file.h"
#include "support/test_catalog.h"

using namespace vr;

static void must(bool holds) {
  if (!holds) abort();
}

// Answers nothing when the bytes are no source, or hold a text that has grown too long to be written.
static std::optional<std::string> rewritten(const std::string& bytes) {
  const auto catalog = emptyCatalog();
  const auto kind =
      bytes.size() < 2 ? std::nullopt : DBTableSource::KindOfTag(valueAs<uint16_t>(bytes.data()));
  if (!kind) return {};
  const std::unique_ptr<DBTableSource> source = DBTableSource::Create(*kind, catalog->GetPhysicalTables());
  std::unique_ptr<QMTLVFile> file;
  must(!QMOpenMemoryTLVFile(bytes, file));
  if (source->ReadRecords(*file)) return {};

  for (size_t i = 0; i < source->GetFieldCount(); ++i) source->SelectFlatField(source->GetField(i));
  if (!source->LayoutFlatRecord()) must(keysLieIn(source->BuildIndexInfo(), source->BuildDataFileInfo()));

  auto memory = std::make_unique<QMMemFile>();
  const QMMemFile& written = *memory;
  QMTLVDiskFile copy(std::move(memory));
  if (source->WriteRecords(copy)) return {};
  return written.GetBytes();
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  if (const auto once = rewritten(std::string(reinterpret_cast<const char*>(data), size)))
    must(rewritten(*once).has_value());
  return 0;
}
