#include "support/damaged_report.h"

namespace vr {

ComPtr<IStorage> newStorage() {
  ComPtr<IStorage> storage;
  if (failed(StgCreateInMemory(storage))) abort();
  return storage;
}

void openDamaged(std::string_view stream, const uint8_t* data, size_t size) {
  static const ComPtr<IStorage> whole = newStorage();
  static const ErrorCode notSaved = FiledReport::sample(1)->SaveEmbedding(*whole, false);
  const ComPtr<IStorage> storage = newStorage();
  if (notSaved || failed(whole->CopyTo(*storage))) abort();
  std::string bytes = bytesOfStream(*storage, stream);
  for (size_t i = 0; i + 3 <= size; i += 3)
    bytes[size_t(data[i] << 8 | data[i + 1]) % bytes.size()] = char(data[i + 2]);
  replaceStream(*storage, streamNamed(*storage, stream), bytes);

  auto report = makeKept<FiledReport>();
  if (report->OnOpenEmbedding(storage)) return;
  report->describe();
  static_cast<void>(report->AnalyseAllReports({.direct = true}));
  static_cast<void>(report->SaveEmbedding(*newStorage(), false));
}

}  // namespace vr
