/*
 * Reads and writes the two records that place saved data in a report's file, and words the moment
 * of those data for display. One table of steps for a record serves both its writing and its
 * reading, so the two directions agree on the order and width of the fields. Placing records go
 * through the record functions of the framework, while BlockRecord reads its own header so that it
 * can refuse a foreign record. The display functions share two helpers, one for the day and one
 * for the minute.
 */
#include "report/saved/stream_descriptor.h"

#include "framework/app/message.h"
#include "framework/base/date.h"
#include "report/formats/default_formats.h"
#include "report/saved/reading_moment.h"
#include "report/sources/source_records.h"
#include "text_ids.h"
#include "values/format.h"
#include "values/format_date.h"
#include "values/literal.h"

namespace vr {
namespace {

// The order here is the order in the file, so moving a step makes existing reports unreadable.
constexpr Step<StreamDescriptor> kDescriptorSteps[] = {
    field<&StreamDescriptor::id>(As::DWord),     field<&StreamDescriptor::name>(As::Text),
    field<&StreamDescriptor::format>(As::Word),  field<&StreamDescriptor::start>(As::DWord),
    field<&StreamDescriptor::length>(As::DWord),
};
constexpr RecordForm<StreamDescriptor> kDescriptorForm{115, 0x701, 1, kDescriptorSteps};

constexpr Step<BlockRecord> kBlockSteps[] = {
    field<&BlockRecord::count>(As::DWord),
    field<&BlockRecord::storedWidth>(As::DWord),
    field<&BlockRecord::offset>(As::DWord),
    field<&BlockRecord::length>(As::DWord),
    valueList<&BlockRecord::plan, As::DWord>(As::Word),
};
constexpr RecordForm<BlockRecord> kBlockForm{109, 0x800, 4, kBlockSteps};

}  // namespace

ErrorCode StreamDescriptor::SaveTSLV(QMTSLVStream& stream) const {
  // The form also serves reading, where the object is filled, hence the cast.
  return writeRecord(stream, const_cast<StreamDescriptor&>(*this), kDescriptorForm);
}

ErrorCode StreamDescriptor::ReadTSLV(QMTSLVStream& stream) {
  return readRecord(stream, *this, kDescriptorForm, kEndOfSavedRecords);
}

ErrorCode BlockRecord::SaveTSLV(QMTSLVStream& stream) const {
  return writeRecord(stream, const_cast<BlockRecord&>(*this), kBlockForm);
}

ErrorCode BlockRecord::ReadTSLV(QMTSLVStream& stream) {
  uint16_t tag, version;
  uint32_t size;
  if (auto e = stream.ReadRecordHeader(tag, version, size)) return e;
  // An older version passes, a newer one does not: 0x701 is accepted, 0x801 refused. The header
  // has been consumed by then, but the fields of this object are still untouched.
  if (tag != kBlockForm.tag || version > kBlockForm.version) return QMSetError(error::memoryFull);
  FieldSink sink(stream, false);
  if (auto e = TransferFields(sink, *this, kBlockForm.steps)) return e;
  return stream.EndReadRecord();
}

ErrorCode damagedSavedData() {
  return QMSetError(error::recordPagesNotLoaded);
}

// Says which day and which minute it was, also where new fields show only "March 1999" or seconds.
static std::string textOfDay(int32_t date) {
  return FLValue::ToFormulaText(FieldType::Date, &date, /*display=*/true);
}

static std::string textOfMinute(int32_t time) {
  RDFieldFormatInstance format = defaultFormatFor(FieldType::Time);
  RDTimeFieldFormatInstance withoutSeconds = FLTimeFormatForEntry(*format.time);
  withoutSeconds.hourType = vrNumericHourNoLeadingZero;
  withoutSeconds.secondType = vrNumericNoSecond;
  // With no seconds shown, this separator would have nothing to stand before.
  withoutSeconds.minuteSecondSeparator.clear();
  // A new object replaces the shared one. Changing that in place would reach whoever else holds
  // the default format.
  format.time = std::make_shared<RDTimeFieldFormatInstance>(std::move(withoutSeconds));
  FLValueFormat shown;
  return FLValue::FormatPlain(shown, FieldType::Time, &time, format) ? std::string() : shown.Text;
}

void FormatSavedDataTime(int32_t date, int32_t time, std::string& text) {
  text = date == QMGetToday() ? resourceText(textId::today) : textOfDay(date);
  text += "  " + textOfMinute(time);
}

std::string FormatReadingMoment(int32_t date, int32_t time) {
  // From " 9:05" the blank at position 0 is skipped and "9:05" remains. If the text is empty or
  // all blanks, the search finds nothing and answers npos; the minimum turns that into the size,
  // for which substr gives an empty string instead of throwing.
  const std::string minute = textOfMinute(time);  // It may begin with the room for a second digit.
  return textOfDay(date) + ", " + minute.substr(std::min(minute.find_first_not_of(' '), minute.size()));
}

}  // namespace vr
