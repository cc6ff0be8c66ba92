// Exports reports through one of our libraries, and keeps what would be delivered. What fails here throws.
//
//   LibraryExport csv("k7msepv");
//   CHECK(csv.run(report.document()) == "1,2\r\n");
#pragma once
#include "output/export/job/export_session.h"
#include "output/export/job/recorder.h"
#include "output/print/print_export_job.h"
#include "support/library_folders.h"
#include "support/test_report.h"

namespace vr {

// Matches do not overlap: after each hit the search resumes past the whole part, so "aaaa" has
// "aa" twice. The part must not be empty, as the search would then never move on.
inline size_t countOf(std::string_view text, std::string_view part) {
  size_t count = 0;
  for (size_t at = 0; (at = text.find(part, at)) != text.npos; at += part.size()) ++count;
  return count;
}

// "worksheets/sheet1" of a spreadsheet file.
inline std::string partOf(const std::string& workbook, const std::string& part) {
  const TestFolder folder;
  writeFile(folder / "exported.xlsx", workbook);
  return outputOf({"unzip", "-p", folder / "exported.xlsx", "xl/" + part + ".xml"});
}

// The options and the document stay the caller's and must last through a run. An object must stay
// where it was built, because the handler set in the constructor keeps its address.
class LibraryExport : public TestLibraryFolders {
 public:
  // The engine does not find the missing entry, as in an older library.
  explicit LibraryExport(const std::string& library, std::string_view missingEntry = {})
      : library_(std::make_shared<ExportFormatDll>(missingEntry.empty()
                                                       ? moduleFolder() + "/" + library + ".so"
                                                       : copyWithout(missingEntry, library))),
        receiverFile_(install("export_receiver", "k7treceiver.so")),
        destination_(std::make_shared<ExportDestinationDll>(first / "k7treceiver.so")),
        receiver(*receiverFile_.entry<ExportReceiver*()>("GetReceiver")()) {
    // A file without a name still gets an empty entry, so positions in delivered match those of
    // the delivery.
    receiver.onDelivery = [this](const ExportOutputFiles& files) {
      for (uint32_t i = 0; i < files.count; ++i)
        delivered.push_back(files.fileNames[i] ? readFile(files.fileNames[i]) : "");
    };
  }

  // The options are a plain block of options_api.h, or null. A failure stands in the chain of errors.
  ErrorCode tryRun(RDReportDocument& document, uint32_t formatId = 0, void* options = nullptr) {
    // Cleared before anything can fail, so after a refused export delivered has nothing left from
    // an earlier run.
    delivered.clear();
    PrintExportJob* job = nullptr;
    DSReportParameters* parameters = nullptr;
    DSDataSourceBase* source = nullptr;
    must(document.GetPrintExportJob(job));
    must(job->PrepareDataSource(parameters, source));
    // The empty function takes the place of a deleter, as the options belong to the caller. An
    // unknown format throws here instead of returning an error.
    const ExportRequest request{.format = {library_, formatInfo(formatId)},
                                .formatOptions = {options,
                                                  [](void*) {
                                                  }},
                                .destination = {destination_, receiver.destination}};
    std::unique_ptr<ExportSession> session;
    if (auto e = ExportSession::Create(request, {document, *source, *parameters}, session)) return e;
    return session->Run();
  }
  std::string run(RDReportDocument& document, uint32_t formatId = 0, void* options = nullptr) {
    must(tryRun(document, formatId, options));
    return delivered.empty() ? std::string() : delivered[0];
  }

 private:
  // Overwrites the first byte of each occurrence, so "GetX" becomes "-etX". The length stays the
  // same and nothing else in the binary moves. The changed spot no longer matches, which ends the
  // loop.
  std::string copyWithout(std::string_view entry, const std::string& library) const {
    std::string bytes = readFile(moduleFolder() + "/" + library + ".so");
    for (size_t at = 0; (at = bytes.find(entry, at)) != bytes.npos;) bytes[at] = '-';
    const std::string copy = second / library + "-older.so";
    writeFile(copy, bytes);
    return copy;
  }
  ExportFormatInfo formatInfo(uint32_t formatId) {
    const ExportFormatList* formats = library_->GetExportFormats();
    for (uint32_t i = 0; formats && i < formats->count; ++i)
      if (formats->formats[i]->formatId == formatId) return *formats->formats[i];
    throw std::runtime_error("the library or its format is missing");
  }

  // Members are set up in the order of their declaration: receiver comes last because its value is
  // got by calling into receiverFile_, which must stay loaded as long as the reference is used.
  std::shared_ptr<ExportFormatDll> library_;
  Library receiverFile_;
  std::shared_ptr<ExportDestinationDll> destination_;

 public:
  ExportReceiver& receiver;
  // The contents of the files, not their names, in the order of delivery.
  std::vector<std::string> delivered;
};

}  // namespace vr
