// The skeleton of a library that writes formats. Each such library has one row for each format, a class that
// writes it, and this in one of its files:
//
//   namespace vr {
//   const FormatLibrary& formatLibrary() { static const FormatLibrary library({...rows...}); return library;
//   }
//   }
//   #include "plugins/export/common/entries.h"
#pragma once
#include <deque>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "output/export/export_api.h"
#include "plugins/export/common/failure.h"
#include "plugins/export/common/options.h"
#include "plugins/export/common/output.h"

namespace vr {

class CWnd;
struct LibraryFormat;

struct PageRange {
  uint32_t first, last;
};

// One export, from KOMInitExportFormat to KOMTermExportFormat: the handle that the engine gets. A library may
// make another one for a subreport, and pass it to ExportSubreport. All members may throw ExportFailure.
class FormatJob {
 public:
  virtual ~FormatJob() = default;

  // KOMStartJob and KOMEndJob. Between them, job() has the callbacks.
  virtual void start() {}
  virtual void finish() {}

  // Called for formats that are fed with records.
  virtual void record(const ExportRecordInfo&) {}

  // For those fed with pages: `content` is for readPage. Without ranges each page is asked for.
  virtual std::vector<PageRange> pageRanges() { return {}; }
  virtual bool needsPage(uint32_t) { return true; }
  virtual void page(uint32_t /*number*/, bool /*isLast*/, std::string_view /*content*/) {}

  virtual uint32_t shownPageNumber() { return 1; }  // what formulas see while records are read

  const ExportJobInfo& job() const { return *job_; }

 protected:
  // The files of the format, which the engine opens unless `writtenByLibrary` is set. Set them in the
  // constructor; without any, there is one with the extension of the format's row.
  std::vector<ExportFileInfo> files;
  bool hasFiles = true;  // false: the export makes no file, but fills a database
  // A file that the job has written itself beside the others, before it ends. Its type is by default that of
  // the format.
  void addFile(std::string path, const char* mimeType = nullptr) {
    files.push_back({.writtenByLibrary = 1,
                     .fileName = addedPaths_.emplace_back(std::move(path)).c_str(),
                     .mimeType = mimeType});
  }

 private:
  friend struct FormatEntries;
  void listFiles();

  const ExportJobInfo* job_ = nullptr;
  const LibraryFormat* format_ = nullptr;  // null for a subreport
  std::deque<std::string> addedPaths_;
  std::vector<const ExportFileInfo*> filePointers_;
  ExportFileList fileList_{};
  FormatOptions options_;
  std::string errorText_;
};

struct FormatJobRequest {
  const ExportReportInfo& report;  // lives as long as the job
  uint32_t formatId;
  const FormatOptions& options;  // What as() answers lives as long as the job. Only for formats with a block.
};

template <class Job>
std::unique_ptr<FormatJob> makeFormatJob([[maybe_unused]] const FormatJobRequest& request) {
  if constexpr (std::is_constructible_v<Job, const FormatJobRequest&>)
    return std::make_unique<Job>(request);
  else
    return std::make_unique<Job>();
}

struct LibraryFormat {
  uint32_t id;
  uint32_t nameId;        // of its display name in the resources; 0 if another format writes the same
  const char* extension;  // without the point
  const char* mimeType;
  ExportFeed feed;
  std::unique_ptr<FormatJob> (*make)(const FormatJobRequest&);
  const OptionsForm* options = nullptr;
  // Asks the user, when a format with a block gets no options. Throws kExportCancelled. Without it the
  // defaults hold.
  FormatOptions (*ask)(CWnd* parent, const ExportReportInfo&, const OptionsForm&) = nullptr;
  uint16_t pageOptions = 0;  // ExportPageOptions
  bool leftToRight = false;  // see ExportFormatInfo
};

class FormatLibrary {
 public:
  explicit FormatLibrary(std::vector<LibraryFormat>);

  const ExportFormatList& list() const { return list_; }
  const LibraryFormat* find(uint32_t formatId) const;

 private:
  const std::vector<LibraryFormat> formats_;
  std::vector<std::string> names_;
  std::vector<ExportFormatInfo> infos_;
  std::vector<const ExportFormatInfo*> pointers_;
  ExportFormatList list_{};
};

const FormatLibrary& formatLibrary();  // Each library defines its own.

// What the entries do; see entries.h.
struct FormatEntries {
  static int32_t init(const FormatLibrary&, void* parent, const ExportReportInfo*, uint32_t formatId,
                      const void* options, ExportHandle*, const ExportFileList**);
  static int32_t term(ExportHandle, uint32_t abandoned);
  static int32_t encodeOptions(ExportHandle, void** options, uint32_t* length);
  static int32_t decodeOptions(ExportHandle, void* options);
  static int32_t start(ExportHandle, const ExportJobInfo*);
  static int32_t end(ExportHandle);
  static int32_t record(ExportHandle, const ExportRecordInfo&);
  static int32_t currentRecord(ExportHandle, int32_t isLast);  // The engine's callback describes it.
  static uint32_t shownPageNumber(ExportHandle);
  static int32_t needsPage(ExportHandle, uint32_t page, int32_t* needed);
  static uint16_t rangeCount(ExportHandle);
  static int32_t range(ExportHandle, uint16_t index, uint32_t* first, uint32_t* last);
  static int32_t page(ExportHandle, uint32_t page, bool isLast, std::string_view content);
  static const char* errorText(ExportHandle);
};

}  // namespace vr
