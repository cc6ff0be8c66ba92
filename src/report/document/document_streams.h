// The streams that a report writes anew with every save, and needs no more once it has read them.
#pragma once
#include <functional>

#include "framework/objects/record_stream.h"
#include "report/document/formats.h"

namespace vr {

class RDReportDocument;

inline constexpr uint16_t kContentsVersion = 0x700;  // of the document's own records
inline constexpr uint32_t kReadStream = CFile::modeRead | CFile::shareExclusive;
inline constexpr uint32_t kCreateStream = CFile::modeCreate | CFile::modeReadWrite | CFile::shareExclusive;

// A stream of masked records that always have their version, counted texts and long lengths.
class DocumentStream : public QMTSLVStream {
 public:
  DocumentStream(RDReportDocument&, uint16_t defaultVersion, vr::SaveFormat);
  ~DocumentStream() override;

  bool Open(uint32_t id, std::string_view baseName);  // Answers false if the stream cannot be had.
  bool Create(uint32_t id, std::string_view baseName);
  ErrorCode Finish(ErrorCode written);  // Flushes and closes. If `written` is an error, that is the answer.
  void CloseAndDrop();                  // For a stream that has been read, or could not be written whole.

 private:
  bool attach(uint32_t id, std::string_view baseName, uint32_t openFlags);

  RDReportDocument& report_;
  std::unique_ptr<QMOleStreamFile> file_;
  uint32_t id_ = 0;
  std::string baseName_;
};

// Opens a stream of an older report, which is an archive, and calls `read`. A missing stream is no error.
ErrorCode readArchivedStream(RDReportDocument&, uint32_t id, std::string_view baseName, bool& exists,
                             const std::function<ErrorCode(QMArchive&)>& read);

}  // namespace vr
