// Any "Contents" of a report of version 5 are refused, or open and are saved without harm.
#include "support/damaged_report.h"
#include "whole_report.h"

using namespace vr;

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
  static const ComPtr<IStorage> withTables = newStorage();  // The seeds show their columns.
  static const ErrorCode notSaved = FiledReport::empty()->SaveEmbedding(*withTables, false);
  const ComPtr<IStorage> storage = newStorage();
  if (notSaved || failed(withTables->CopyTo(*storage))) abort();
  replaceStream(*storage, std::string(QMDoc::kContents), {reinterpret_cast<const char*>(data), size});

  auto report = makeKept<FiledReport>();
  if (report->OnOpenEmbedding(storage)) return 0;
  report->describe();
  static_cast<void>(report->AnalyseAllReports({.direct = true}));
  static_cast<void>(report->SaveEmbedding(*newStorage(), false));
  return 0;
}
