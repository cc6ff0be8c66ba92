// The temporary files of a main report and its subreports: streams of one compound file, named " 1", " 2" and
// so on, and plain files. Nothing of it outlives the storage, or the process.
#pragma once
#include <unordered_map>

#include "framework/files/file.h"

namespace vr {

class RDReportDocument;

// A temporary file that has no name any more, so it goes when it is closed, also by a crash. Null if there
// can be none.
std::unique_ptr<QMFileBase> OpenUnnamedFile();

struct SpillFileKind {
  bool inStorage = false;  // a stream of the compound file, else a plain file
};

class SpillStorage : public QMObject {
 public:
  explicit SpillStorage(RDReportDocument&);
  ~SpillStorage() override;
  RDReportDocument& GetDocument() const { return document_; }
  bool IsDocumentClosing() const;

  // Answers null if no file can be made. It has no buffer: whoever writes hears at once that the disk is full.
  QMFileBase* Open(SpillFileKind);
  // Answers false if the file is not open here, or if its stream could not be destroyed.
  bool CloseStream(QMFileBase*, bool destroy);
  // The base name defaults to "Binary Data". With CFile::modeCreate the stream is made.
  std::unique_ptr<QMOleStreamFile> OpenStreamFile(uint32_t id, uint32_t openFlags, const char* baseName);
  bool DestroyStream(uint32_t id, const char* baseName);

 private:
  struct SpillStreamEntry {
    std::unique_ptr<QMFileBase> file;
    uint32_t streamId = 0;  // 0: a plain file
  };
  std::unique_ptr<QMFileBase> openStream(uint32_t& id);

  RDReportDocument& document_;
  ComPtr<IStorage> root_;
  std::unordered_map<QMFileBase*, SpillStreamEntry> entries_;  // by what was handed out
  uint32_t streamCounter_ = 0;
};

}  // namespace vr
