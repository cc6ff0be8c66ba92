/*
 * Keeps the summary section of a report: fills it with defaults, stamps it when a report is
 * created or saved, turns its times into text and moves it to and from a storage. Getters and
 * stamps reach the section through summary_, a plain pointer into sections, so whatever replaces
 * the sections must set it anew. The edit time is a stored total plus the period since editStart_;
 * a save adds that period and begins the next.
 */
#include "framework/document/summary_info.h"

#include <charconv>

#include "framework/app/message.h"
#include "framework/app/module_app.h"
#include "framework/base/date.h"
#include "framework/files/file.h"
#include "platform/storage/storage.h"
#include "platform/system/locale.h"
#include "text_ids.h"

namespace vr {
namespace {

using enum SummaryInfo::Property;

constexpr uint64_t kMinute = 600'000'000;  // in the 100 ns of a FILETIME
// A time of 0 stands for none, as localTimeOf reads it. The thumbnail has no row, so a new summary
// answers an empty one.
constexpr struct {
  SummaryInfo::Property id;
  uint32_t type;
  const char* text = "";
  uint64_t number = 0;
} kNewSummary[] = {
    {CodePage, VT_I2, "", 1252}, {Title, VT_LPSTR},          {Subject, VT_LPSTR},
    {Author, VT_LPSTR},          {Keywords, VT_LPSTR},       {Comments, VT_LPSTR},
    {Template, VT_LPSTR},        {LastAuthor, VT_LPSTR},     {Revision, VT_LPSTR, "0"},
    {EditTime, VT_FILETIME},     {LastPrinted, VT_FILETIME}, {LastSaved, VT_FILETIME},
    {Created, VT_FILETIME},      {PageCount, VT_I4},         {WordCount, VT_I4},
    {CharCount, VT_I4},          {AppName, VT_LPSTR},
};

}  // namespace

SummaryInfo::SummaryInfo() {
  classId = kFormatId;
  addSummary();
}

void SummaryInfo::addSummary() {
  summary_ = &GetSection(kFormatId);
  for (auto& row : kNewSummary) {
    if (row.type == VT_LPSTR)
      summary().SetText(row.id, row.text);
    else
      summary().SetNumber(row.id, row.type, row.number);
  }
}

// ---- Stamps

void SummaryInfo::RecordCreate() {
  StartEditClock();
  RecordCreateTime();
  SetPageCount(1);
  if (QMModuleApp* app = QMGetModuleApp()) SetAppName(app->applicationName);
}

// AddEditTime must come before StartEditClock, or the period just ended would be lost; without the
// restart the next save would count it twice. With the clock started at 10:00 and saves at 10:05
// and 10:08, the total grows by 5 and then by 3 minutes.
void SummaryInfo::RecordSave() {
  RecordSaveTime();
  IncrementRevision();
  SetLastAuthor(GetAuthor());  // Nothing here knows the name of the person who saves.
  AddEditTime();
  StartEditClock();
}

void SummaryInfo::RecordCreateTime() {
  summary().SetNumber(Created, VT_FILETIME, now());
}

void SummaryInfo::RecordSaveTime() {
  summary().SetNumber(LastSaved, VT_FILETIME, now());
}

// "7" becomes "8". A text that does not begin with a number, or whose number is too large, leaves
// 0 here and so becomes "1".
void SummaryInfo::IncrementRevision() {
  const std::string text = GetRevision();
  uint64_t revision = 0;
  std::from_chars(text.data(), text.data() + text.size(), revision);
  summary().SetText(Revision, std::to_string(revision + 1));
}

uint64_t SummaryInfo::editTime() const {
  const FILETIME end = std::max(now(), editStart_);  // the clock may have been set back
  return summary().GetNumber(EditTime).value_or(0) + (end - editStart_);
}

void SummaryInfo::AddEditTime() {
  summary().SetNumber(EditTime, VT_FILETIME, editTime());
}

// ---- Times for people

std::optional<SYSTEMTIME> SummaryInfo::localTimeOf(Property id) const {
  FILETIME time = summary().GetNumber(id).value_or(0);
  return time ? localTime(time) : std::nullopt;
}

std::string SummaryInfo::timeText(Property id) const {
  std::optional<SYSTEMTIME> local = localTimeOf(id);
  if (!local) return {};
  auto date = GetDateFormat(LOCALE_USER_DEFAULT, *local), time = GetTimeFormat(LOCALE_USER_DEFAULT, *local);
  return date && time ? *date + " " + *time : std::string();
}

std::string SummaryInfo::GetCreateTimeText() const {
  return timeText(Created);
}
std::string SummaryInfo::GetSaveTimeText() const {
  return timeText(LastSaved);
}
std::string SummaryInfo::GetLastPrintedText() const {
  return timeText(LastPrinted);
}

std::string SummaryInfo::GetEditTimeText() const {
  // Whole minutes, rounded down: 90 seconds show as 1.
  return std::to_string(editTime() / kMinute) + " " + resourceText(textId::minutes);
}

int32_t SummaryInfo::GetCreateTime() const {
  std::optional<SYSTEMTIME> local = localTimeOf(Created);
  return local ? dateTimeOf(*local).day : kNoDate;
}

// ---- The picture

void SummaryInfo::SetThumbnail(std::string_view pictureWithFormat) {
  if (pictureWithFormat.empty())
    summary().Remove(Thumbnail);
  else
    summary().SetBlock(Thumbnail, VT_CF, pictureWithFormat);
}

std::string SummaryInfo::GetThumbnail() const {
  return summary().GetBlock(Thumbnail).value_or("");
}

// ---- Storing

bool SummaryInfo::WriteToStorage(IStorage& storage) {
  QMOleStreamFile file;
  // Each step runs only if the one before it succeeded. CreateStream and guarded answer an error,
  // WriteToStream answers success, hence the mixed negations.
  return !file.CreateStream(storage, kStreamName, STGM_CREATE | STGM_READWRITE | STGM_SHARE_EXCLUSIVE) &&
         WriteToStream(*file.GetStream()) && !guarded([&] { file.GetMFCFile().Flush(); });
}

bool SummaryInfo::ReadFromStorage(IStorage& storage) {
  ComPtr<IStream> stream;
  // A set of its own, because a failed read empties the set that it fills; done in place, that
  // would destroy the section behind summary_.
  QMPropertySet stored;
  if (failed(storage.OpenStream(kStreamName, STGM_READ | STGM_SHARE_EXCLUSIVE, stream)) ||
      !stored.ReadFromStream(*stream))
    return false;
  if (!stored.FindSection(kFormatId))  // the present one stays, where readers look first
    stored.sections.insert(stored.sections.begin(), std::make_unique<QMPropertySection>(summary()));
  // The move destroys the old sections, so summary_ must be looked up again; the lines above make
  // sure that it is found. Only the base is assigned: the edit clock runs on.
  QMPropertySet::operator=(std::move(stored));
  summary_ = FindSection(kFormatId);
  return true;
}

}  // namespace vr
