// A report with saved data, one of whose streams is damaged, is refused or opens without harm; then it can be
// read and saved. The input is a list of changes to the stream: 2 bytes where, 1 byte what.
#pragma once
#include "support/saved_report.h"

namespace vr {

inline ComPtr<IStorage> newStorage() {
  ComPtr<IStorage> storage;
  if (failed(StgCreateInMemory(storage))) abort();
  return storage;
}

inline void openDamaged(std::string_view stream, const uint8_t* data, size_t size) {
  static const ComPtr<IStorage> whole = newStorage();
  static const ErrorCode notSaved = FiledReport::sample(1)->SaveEmbedding(*whole, false);
  const ComPtr<IStorage> storage = newStorage();
  if (notSaved || failed(whole->CopyTo(*storage))) abort();
  std::string bytes = readStream(*storage, stream);
  for (size_t i = 0; i + 3 <= size; i += 3)
    bytes[size_t(data[i] << 8 | data[i + 1]) % bytes.size()] = char(data[i + 2]);
  writeStream(*storage, streamNamed(*storage, stream), bytes);

  auto report = makeKept<FiledReport>();
  if (report->OnOpenEmbedding(storage)) return;
  report->describe();
  static_cast<void>(report->AnalyseAllReports(true, false));
  static_cast<void>(report->SaveEmbedding(*newStorage(), false));
}

}  // namespace vr
