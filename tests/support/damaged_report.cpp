/*
 * Changes bytes in one stream of a saved report and then tries to open, read and save it. The
 * sound report is saved once and copied for each input. A report that is refused ends the run
 * quietly; failed preparation aborts, so it cannot pass for a refusal.
 */
#include "support/damaged_report.h"

namespace vr {

ComPtr<IStorage> newStorage() {
  ComPtr<IStorage> storage;
  if (failed(StgCreateInMemory(storage))) abort();
  return storage;
}

std::string withChanges(std::string bytes, std::span<const uint8_t> changes) {
  // An incomplete change at the end is ignored: 7 bytes make two changes. For 1, 2, 255 and a
  // stream of 100 bytes the place is 258 % 100 = 58. The stream must not be empty when there is a
  // change.
  for (size_t i = 0; i + 3 <= changes.size(); i += 3)
    bytes[size_t(changes[i] << 8 | changes[i + 1]) % bytes.size()] = char(changes[i + 2]);
  return bytes;
}

void openDamaged(std::string_view stream, const uint8_t* data, size_t size) {
  static const ComPtr<IStorage> whole = newStorage();
  // Depends on the line above: statics are initialized in order, so the storage exists when the
  // report is saved into it.
  static const ErrorCode notSaved = FiledReport::sample(1)->SaveEmbedding(*whole, false);
  const ComPtr<IStorage> storage = newStorage();
  if (notSaved || failed(whole->CopyTo(*storage))) abort();
  const std::string bytes = withChanges(bytesOfStream(*storage, stream), {data, size});
  replaceStream(*storage, streamNamed(*storage, stream), bytes);

  auto report = makeKept<FiledReport>();
  if (report->OnOpenEmbedding(storage)) return;
  report->describe();
  // The result is dropped on purpose, here and below: an error is a valid answer to damaged data.
  static_cast<void>(report->AnalyseAllReports({.direct = true}));
  static_cast<void>(report->SaveEmbedding(*newStorage(), false));
}

}  // namespace vr
