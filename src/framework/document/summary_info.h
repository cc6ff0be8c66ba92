// What a report tells about itself: title, author, when it was saved, a picture of its first page. It stands
// in the root storage, in the stream "\5SummaryInformation", where other programs read it too. Texts are kept
// in code page 1252 until one does not fit.
#pragma once
#include "framework/document/property_set.h"
#include "platform/system/time.h"

namespace vr {

struct IStorage;

class SummaryInfo : public QMPropertySet {
 public:
  // clang-format off
  enum Property : uint32_t {
    CodePage = 1, Title, Subject, Author, Keywords, Comments, Template, LastAuthor, Revision, EditTime, LastPrinted,
    Created, LastSaved, PageCount, WordCount, CharCount, Thumbnail, AppName
  };
  // clang-format on
  static constexpr GUID kFormatId{"F29F85E0-4FF9-1068-AB91-08002B27B3D9"};
  static constexpr std::string_view kStreamName = "\5SummaryInformation";

  SummaryInfo();
  SummaryInfo(const SummaryInfo&) = delete;

  void SetTitle(std::string_view t) { summary().SetText(Title, t); }
  void SetSubject(std::string_view t) { summary().SetText(Subject, t); }
  void SetAuthor(std::string_view t) { summary().SetText(Author, t); }
  void SetKeywords(std::string_view t) { summary().SetText(Keywords, t); }
  void SetComments(std::string_view t) { summary().SetText(Comments, t); }
  void SetTemplate(std::string_view t) { summary().SetText(Template, t); }
  void SetLastAuthor(std::string_view t) { summary().SetText(LastAuthor, t); }
  void SetAppName(std::string_view t) { summary().SetText(AppName, t); }
  std::string GetTitle() const { return summary().GetText(Title); }
  std::string GetSubject() const { return summary().GetText(Subject); }
  std::string GetAuthor() const { return summary().GetText(Author); }
  std::string GetKeywords() const { return summary().GetText(Keywords); }
  std::string GetComments() const { return summary().GetText(Comments); }
  std::string GetTemplate() const { return summary().GetText(Template); }
  std::string GetLastAuthor() const { return summary().GetText(LastAuthor); }
  std::string GetRevision() const { return summary().GetText(Revision); }
  std::string GetAppName() const { return summary().GetText(AppName); }
  void SetPageCount(uint32_t n) { summary().SetNumber(PageCount, VT_I4, n); }
  void SetWordCount(uint32_t n) { summary().SetNumber(WordCount, VT_I4, n); }
  void SetCharCount(uint32_t n) { summary().SetNumber(CharCount, VT_I4, n); }

  void RecordCreate();  // Call it for a new document.
  void RecordSave();    // Call it before each save.
  // ---- The steps of these two
  void StartEditClock(FILETIME start = now()) { editStart_ = start; }
  void AddEditTime();
  void IncrementRevision();
  void RecordCreateTime();
  void RecordSaveTime();

  std::string GetCreateTimeText() const;  // Written as the user writes times; empty if there is none.
  std::string GetSaveTimeText() const;
  std::string GetLastPrintedText() const;
  std::string GetEditTimeText() const;  // "12 min"
  int32_t GetCreateTime() const;        // A day number, or kNoDate.

  // FFFFFFFF (4), 3: a metafile (4), mapping mode (2), width (2), height (2), unused (2), the metafile
  void SetThumbnail(std::string_view pictureWithFormat);  // An empty picture removes it.
  std::string GetThumbnail() const;

  bool WriteToStorage(IStorage&);  // After false, the current error tells why.
  // Answers false if there is none, or it is damaged. The summary is usable all the same.
  bool ReadFromStorage(IStorage&);

 private:
  QMPropertySection& summary() const { return *summary_; }
  void addSummary();
  uint64_t editTime() const;  // Includes the period that is running.
  std::optional<SYSTEMTIME> localTimeOf(Property) const;
  std::string timeText(Property) const;

  QMPropertySection* summary_ = nullptr;
  FILETIME editStart_ = now();
};

}  // namespace vr
