// The functions that a job lends to its library. Each finds its part of the job, and calls the operation of
// the same name there.
#include "engine/grids/object/grid_object.h"
#include "output/export/grids/grid_cells.h"
#include "output/export/job/export_job.h"
#include "output/export/job/output_files.h"
#include "report/definition/report_definition.h"
#include "report/document/report_document.h"

namespace vr {
namespace {

// The cast is sound only because startLibrary sets `context` to the job itself. A library must
// hand that pointer back unchanged.
ExportJob& jobOf(ExportJobContext* context) {
  return *static_cast<ExportJob*>(context);
}

// Chooses the part by the class that the operation belongs to. Sections and values are null until
// openReader has run, for example in a job with the Design feed. The job itself is never null, so
// its own operations must test `reader_` or `values_` themselves.
template <class Part>
Part* partOf(ExportJob& job) {
  if constexpr (std::is_same_v<Part, PushedSections>)
    return job.GetSections();
  else if constexpr (std::is_same_v<Part, ExportRecordValues>)
    return job.GetValues();
  else
    return &job;
}

// No exception may leave through a library. The codes say little, so the job keeps what has failed.
template <class Call>
int32_t answered(ExportJob& job, Call call) {
  // The answer starts as a failure, because an exception leaves it unassigned.
  int32_t answer = kExportNoMemory;
  if (guarded([&] { answer = call(); })) answer = kExportNoMemory;
  // Just these two codes keep the current error. ExportJob::checked takes it later as the cause,
  // if the library's step then fails. An answer such as kExportNotImplemented leaves what was kept
  // before untouched.
  if (answer == kExportNoMemory || answer == kExportWrongObject) job.KeepFailure(QMGetCurrentError());
  return answer;
}

// Makes plain functions out of member functions. The specialization reads the class and the
// argument types from the member pointer, so each function gets the exact signature of its
// operation, with the context in front. An operation that is const or returns another type matches
// no specialization, and does not compile.
template <auto Operation>
struct Callback;
template <class Part, class... A, int32_t (Part::*Operation)(A...)>
struct Callback<Operation> {
  static int32_t call(ExportJobContext* context, A... arguments) {
    ExportJob& job = jobOf(context);
    return answered(job, [&]() -> int32_t {
      Part* part = partOf<Part>(job);
      return part ? (part->*Operation)(arguments...) : int32_t(kExportWrongObject);
    });
  }
  // Calls the function for another record than the current one.
  static int32_t callAt(ExportJobContext* context, A... arguments, uint32_t record) {
    // The record comes after the operation's own arguments. GetValuesAt is called within
    // `answered`, so that an exception while the other reader is opened is caught too, and an
    // error that it leaves is kept for the job.
    ExportJob& job = jobOf(context);
    return answered(job, [&]() -> int32_t {
      Part* part = job.GetValuesAt(record);
      return part ? (part->*Operation)(arguments...) : int32_t(kExportWrongObject);
    });
  }
  // Both have the signatures of `call` and `callAt`, but never touch the job: no part is looked up
  // and no failure is kept.
  static int32_t refuse(ExportJobContext*, A...) { return kExportMissing; }
  static int32_t refuseAt(ExportJobContext*, A..., uint32_t) { return kExportMissing; }
};

}  // namespace

// startLibrary calls this after it has set the context, the reference context and the target
// folder. Only the function pointers are filled in here.
void ExportJob::DescribeCallbacks(ExportJobInfo& info) const {
  using Sections = PushedSections;
  using Values = ExportRecordValues;
  info.PushConditions = Callback<&Sections::PushConditions>::call;
  info.PushCondition = Callback<&Sections::PushCondition>::call;
  info.PopConditions = Callback<&Sections::PopConditions>::call;
  info.TestConditions = Callback<&Sections::TestConditions>::call;

  info.GetValue = Callback<&Values::GetValue>::call;
  info.GetElementValue = Callback<&Values::GetElementValue>::call;
  info.GetFormattedValue = Callback<&Values::GetFormattedValue>::call;
  info.GetFormattedElementValue = Callback<&Values::GetFormattedElementValue>::call;
  info.FormatValue = Callback<&Values::FormatValue>::call;
  info.FormatElementValue = Callback<&Values::FormatElementValue>::call;
  info.GetPicture = Callback<&Values::GetPicture>::call;
  info.GetElementPicture = Callback<&Values::GetElementPicture>::call;
  info.GetSubreportName = Callback<&Values::GetSubreportName>::call;
  info.RepeatsLast = Callback<&Values::RepeatsLast>::call;
  info.GetTextObjectContent = Callback<&Values::GetTextObjectContent>::call;
  info.GetTextObjectLines = Callback<&Values::GetTextObjectLines>::call;

  info.GetFontColour = Callback<&Values::GetFontColour>::call;
  info.GetBorderFormat = Callback<&Values::GetBorderFormat>::call;
  info.GetFieldFormat = Callback<&Values::GetFieldFormat>::call;
  info.GetObjectFormat = Callback<&Values::GetObjectFormat>::call;
  info.GetSectionFormat = Callback<&Values::GetSectionFormat>::call;
  // These are the operations from above, asked of another record. The library passes its number
  // last, counted from 1.
  info.GetFontColourAt = Callback<&Values::GetFontColour>::callAt;
  info.GetBorderFormatAt = Callback<&Values::GetBorderFormat>::callAt;
  info.GetFieldFormatAt = Callback<&Values::GetFieldFormat>::callAt;
  info.GetObjectFormatAt = Callback<&Values::GetObjectFormat>::callAt;

  // The operations from here on belong to the job, so they are reached even where no records are
  // read. A call through a member pointer is still virtual: GetRecordInfo and ExportSubreport
  // arrive at the override of the job's class.
  info.GetRecordGridLayout = Callback<&ExportJob::GetRecordGridLayout>::call;
  info.GetGridLayout = Callback<&ExportJob::GetGridLayout>::call;
  info.WriteOutput = Callback<&ExportJob::WriteOutput>::call;
  info.SeekOutput = Callback<&ExportJob::SeekOutput>::call;
  info.ExportSubreport = Callback<&ExportJob::ExportSubreport>::call;
  info.GetRecordInfo = Callback<&ExportJob::GetRecordInfo>::call;
  info.GetGroupPath = Callback<&ExportJob::GetGroupPath>::call;
}

// The stream of a page says all that these callbacks could tell of its records. Only the names of subreports
// and the contents and lines of texts can still be asked for.
void PageExportJob::DescribeCallbacks(ExportJobInfo& info) const {
  // The base must come first, since the lines below replace what it has set. What they do not name
  // stays in force, which includes WriteOutput, SeekOutput and GetRecordInfo.
  ExportJob::DescribeCallbacks(info);
  using Sections = PushedSections;
  using Values = ExportRecordValues;
  info.PushConditions = Callback<&Sections::PushConditions>::refuse;
  info.PushCondition = Callback<&Sections::PushCondition>::refuse;
  // One refusal can serve several fields, as long as their signatures are the same.
  info.PopConditions = info.TestConditions = Callback<&Sections::PopConditions>::refuse;
  info.GetValue = info.GetElementValue = Callback<&Values::GetValue>::refuse;
  info.GetFormattedValue = info.GetFormattedElementValue = Callback<&Values::GetFormattedValue>::refuse;
  info.FormatValue = Callback<&Values::FormatValue>::refuse;
  info.RepeatsLast = Callback<&Values::RepeatsLast>::refuse;
  info.FormatElementValue = Callback<&Values::FormatElementValue>::refuse;
  info.GetPicture = info.GetElementPicture = Callback<&Values::GetPicture>::refuse;
  info.GetFontColour = Callback<&Values::GetFontColour>::refuse;
  info.GetBorderFormat = Callback<&Values::GetBorderFormat>::refuse;
  info.GetFieldFormat = Callback<&Values::GetFieldFormat>::refuse;
  info.GetObjectFormat = Callback<&Values::GetObjectFormat>::refuse;
  info.GetSectionFormat = Callback<&Values::GetSectionFormat>::refuse;
  info.GetFontColourAt = Callback<&Values::GetFontColour>::refuseAt;
  info.GetBorderFormatAt = Callback<&Values::GetBorderFormat>::refuseAt;
  info.GetFieldFormatAt = Callback<&Values::GetFieldFormat>::refuseAt;
  info.GetObjectFormatAt = Callback<&Values::GetObjectFormat>::refuseAt;
  info.GetRecordGridLayout = Callback<&ExportJob::GetRecordGridLayout>::refuse;
  info.GetGridLayout = Callback<&ExportJob::GetGridLayout>::refuse;
  info.ExportSubreport = Callback<&ExportJob::ExportSubreport>::refuse;
  info.GetGroupPath = Callback<&ExportJob::GetGroupPath>::refuse;
}

// ---- The job's own callbacks

int32_t ExportJob::WriteOutput(uint32_t file, const void* bytes, uint32_t length, uint32_t* written) {
  // The files belong to the session, not to the job.
  return session_.GetOutput().Write(file, bytes, length, written);
}

int32_t ExportJob::SeekOutput(uint32_t file, int32_t origin, int64_t offset, uint64_t* position) {
  return session_.GetOutput().Seek(file, origin, offset, position);
}

int32_t ExportJob::GetGroupPath(uint32_t level, ExportGroupPath* path) {
  // Set first, so that each early return leaves an empty path.
  path->count = 0;
  if (!reader_) return kExportWrongObject;
  const uint16_t groups = reader_->GetReportDefinition().GetNumberOfGroups();
  // Without groups there is nothing to tell, which is no error. The test also keeps `groups - 1u`
  // below from wrapping around.
  if (reader_->IsEndOfData() || !groups) return kExportDone;
  GroupPath found;
  // A level that is too deep is cut to the innermost group. With 3 groups, level 0 gives 1 entry,
  // level 2 gives 3, and level 9 gives 3 as well.
  const auto count = uint16_t(std::min<uint32_t>(level, groups - 1u) + 1);  // Level 0 is the outermost group.
  if (!source().GetGroupPathOfRecord(count, reader_->GetRecordNumber(), found)) found = {};
  std::ranges::copy_n(found.entry.begin(), count, path->values);
  path->count = count;
  return kExportDone;
}

int32_t ExportJob::GetRecordInfo(ExportRecordInfo* info) {
  if (!reader_) return kExportWrongObject;
  // Real records are numbered from 1, so 0 says that the data have ended. Nothing else is filled
  // in then.
  info->recordNumber = 0;
  if (!reader_->IsEndOfData()) describeRecord(*info);
  return kExportDone;
}

// An ExportJob alone already exports a subreport, so one nested in it is declined. RecordExportJob
// overrides this.
int32_t ExportJob::ExportSubreport(const ExportRecord*, ExportHandle) {
  return kExportNotImplemented;
}

// ---- Grids

ExportGridCells& ExportJob::gridCells() {
  // Made at the first request and then kept for both kinds of layout. Callers must have tested
  // `values_`: openReader sets it after `reader_`, so both can be dereferenced here.
  if (!grid_)
    grid_ = std::make_unique<ExportGridCells>(session_.GetLayout().GetSettings(), *reader_, *values_);
  return *grid_;
}

int32_t ExportJob::GetGridLayout(const ExportRecord* record, const ExportGridLayoutEx** layout) {
  *layout = nullptr;
  RDReportObject* object = session_.GetLayout().Find(record).object;
  if (!values_ || !object || !object->IsGridObject()) return kExportWrongObject;
  // The code sent to the library says no memory for whatever error occurred. `answered` keeps the
  // current error for the job.
  return gridCells().Describe(static_cast<RDGridObject&>(*object), *layout) ? kExportNoMemory : kExportDone;
}

int32_t ExportJob::GetRecordGridLayout(const ExportGridLayout** layout) {
  *layout = nullptr;
  RDGridObject* grid = session_.GetLayout().GetGridOfDetails();
  if (!values_) return kExportWrongObject;
  // Done with a null layout means that this record has no grid to offer. `offersGrid_` comes from
  // sendRecord, and is true only for a record that ends a group or is the last one. A grid of
  // another report than the one being read is passed over too.
  if (!offersGrid_ || !grid || grid->GetReportDefinition() != &reader_->GetReportDefinition())
    return kExportDone;
  return gridCells().DescribeForOlder(*grid, *layout) ? kExportNoMemory : kExportDone;
}

// ---- Another record than the current one. What was lent of it stays good when yet another is asked for.

ExportRecordValues* ExportJob::GetValuesAt(uint32_t record) {
  // Record 0 does not exist, and would wrap around in `record - 1`.
  if (!reader_ || !record) return nullptr;
  if (!otherReader_) {
    // A second reader leaves the position of the main one alone, which the loop over the records
    // depends on.
    otherReader_ = makeRef<DSRecordReader>(source());
    otherValues_ = std::make_unique<ExportRecordValues>(session_.GetLayout(), *otherReader_, measuring_);
  }
  if (record == otherRecord_) return otherValues_.get();
  // Forgotten before the reader moves. If Open fails, the next request for the same record opens
  // it again, instead of getting values of a reader that stands nowhere.
  otherRecord_ = 0;
  RecordPosition position;  // It counts from 0.
  // Record 5 becomes number 4 with 3 as the previous one. Record 1 becomes number 0 and has no
  // previous one.
  position[RecordSlot::Current].number = record - 1;
  if (record > 1) position[RecordSlot::Previous].number = record - 2;
  position.recordCounter = record - 1;
  if (otherReader_->Open(position, nullptr, nullptr, {}, /*keepVariables=*/true)) return nullptr;
  otherRecord_ = record;
  return otherValues_.get();
}

}  // namespace vr
