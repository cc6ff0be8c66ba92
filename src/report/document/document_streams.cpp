/*
 * Opens, fills and closes single streams of a report, through files that the report hands out. A
 * reader calls Open, takes its records and ends with CloseAndDrop; a writer calls Create and ends
 * with Finish, or with CloseAndDrop after a failure. Streams of older reports are read in one call
 * by readArchivedStream.
 */
#include "report/document/document_streams.h"

#include "framework/objects/archive.h"
#include "report/document/report_document.h"

namespace vr {

DocumentStream::DocumentStream(RDReportDocument& report, uint16_t defaultVersion, vr::SaveFormat format)
    : QMTSLVStream(nullptr, defaultVersion, uint16_t(format)), report_(report) {
  document = &report;
  PrefixStrings = ForceVersion = MaskRecords = true;
  AllowShortLengths = false;
}

// Detaching the file may fail, and that must not replace the error which the caller is about to answer.
DocumentStream::~DocumentStream() {
  const QMErrorInfoPtr current = QMGetCurrentError();
  static_cast<void>(AttachFile(nullptr));
  static_cast<void>(QMSetCurrentError(current));
}

bool DocumentStream::attach(uint32_t id, std::string_view baseName, uint32_t openFlags) {
  id_ = id;
  baseName_ = baseName;
  file_ = report_.OpenStreamFile(id, openFlags, baseName);
  // AttachFile answers an error code, so zero means success.
  return file_ && !AttachFile(file_.get());
}

bool DocumentStream::Open(uint32_t id, std::string_view baseName) {
  return attach(id, baseName, kReadStream);
}

bool DocumentStream::Create(uint32_t id, std::string_view baseName) {
  report_.ReplaceAtNextSave(id, baseName);
  return attach(id, baseName, kCreateStream);
}

ErrorCode DocumentStream::Finish(ErrorCode written) {
  // The file stays attached here; CloseAndDrop or the destructor detaches it.
  if (written) return written;
  if (auto e = AttachFile(nullptr)) return e;
  return file_ ? file_->Close() : 0;
}

void DocumentStream::CloseAndDrop() {
  static_cast<void>(AttachFile(nullptr));
  file_ = nullptr;
  report_.DropLoadedStream(id_, baseName_);
}

ErrorCode readArchivedStream(RDReportDocument& report, uint32_t id, std::string_view baseName, bool& exists,
                             const std::function<ErrorCode(QMArchive&)>& read) {
  std::unique_ptr<QMOleStreamFile> file = report.OpenStreamFile(id, kReadStream, baseName);
  // Tells a missing stream from one that was read, since both may answer 0.
  exists = file != nullptr;
  if (!exists) return 0;
  const ErrorCode failure = guarded([&] {
    QMArchive archive(*file, CArchive::load, &report);
    return read(archive);
  });
  // The archive has ended with the lambda, and the file must close before its stream is dropped.
  // This happens after a failed reading too.
  file = nullptr;
  report.DropLoadedStream(id, baseName);
  return failure;
}

}  // namespace vr
