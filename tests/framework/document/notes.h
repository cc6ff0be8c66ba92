// A small kind of document: a text in "Contents", more of it in a numbered stream, pictures, subdocuments.
#pragma once
#include <functional>

#include "framework/document/document.h"
#include "framework/document/summary_info.h"

namespace vr {

class Notes : public QMDoc {
 public:
  using QMDoc::QMDoc;
  ~Notes() override;
  static Kept<Notes> sample(const std::string& text);  // new: with a title, two subdocuments, one below them
  static Kept<Notes> open(const std::string& path, OpenMode = OpenToRead,
                          bool privateCopy = false);  // or null

  Notes& sub(size_t index) const { return static_cast<Notes&>(*GetSubdocuments().at(index)); }
  Notes& addSub(const std::string& text);
  void write(const std::string& text);  // in all documents of the tree, and in the title
  std::string describe();               // all that is stored: "a[1:a 2:a[1:a]]", where the streams agree
  std::string storedText();             // read from its storage now

  void LoadContents(bool withoutData) override;
  void WriteContents(intptr_t argument) override;

  std::string text;
  std::vector<QMOleItem*> pictures;
  std::function<void()> afterWriting, whenDeleted;
  std::string heard;  // of saves, and the failures that it would show
  bool showsFailures = false, loadedWithoutData = false;

 protected:
  Kept<QMDoc> CreateSubdocumentObject(uint32_t number) override { return makeKept<Notes>(*this, number); }
  void OnSaveBegin() override { heard += "begin "; }
  void OnSaveEnd(bool adopted) override { heard += adopted ? "adopted " : "reverted "; }
  void ReportSaveLoadError(const std::string& path, ErrorCode, bool saving) override;
  std::string GetFileExtension() const override { return ".rpt"; }

 private:
  uint32_t streamId_ = 0;
};

std::string describeFile(const std::string& path);  // "none" when it does not open
std::string sampleOf(const std::string& text);      // how a sample with this text is described
std::string elementsOf(IStorage&);                  // sorted, with "|" between them
HRESULT failedStatus();                             // the first in the current error chain

}  // namespace vr
