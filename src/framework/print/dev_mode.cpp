// Settings are stored as record 7, or in an archive without anything around them:
//
//   fields      4 bytes   a bit for each thing that follows
//   numbers     2 bytes   each of devModeFields whose bit is set
//   form name   text      with DM_FORMNAME
//   others      4 bytes   for each of kSkippedFields; never written here
#include "framework/print/dev_mode.h"

#include <bit>

#include "framework/base/text.h"
#include "framework/objects/record_form.h"
#include "platform/base/units.h"

namespace vr {
namespace {

// Bits of DEVMODE::fields. Reports of other writers may have the skipped ones.
constexpr uint32_t kStoredFields = 0x0001FF1F, kSkippedFields = 0x7F800000;
constexpr uint32_t kPublicFields = kStoredFields | DM_ICMMETHOD | DM_ICMINTENT | DM_MEDIATYPE | DM_DITHERTYPE;
constexpr uint32_t kPaperLengths = DM_PAPERLENGTH | DM_PAPERWIDTH;
constexpr int32_t kLongestFormName = 31;

void dropPaperLengths(DEVMODE& mode) {
  mode.paperLength = mode.paperWidth = 0;
  mode.fields &= ~kPaperLengths;
}

int16_t paperCodeOf(int16_t width, int16_t length) {  // tenths of a millimetre
  constexpr int32_t kAboutAMillimetre = 57;           // twips
  auto matches = [](int32_t tenths, int32_t twips) {
    return std::abs((tenths * kTwipsPerCentimetre + 50) / 100 - twips) < kAboutAMillimetre;
  };
  for (auto& form : paperForms())
    if (matches(width, form.twips.cx) && matches(length, form.twips.cy)) return form.id;
  return DMPAPER_USER;
}

ErrorCode transferFields(FieldSink& sink, DEVMODE& mode) {
  if (!sink.IsStoring()) mode = ZeroedDevMode();
  uint32_t fields = mode.fields & kStoredFields;
  if (auto e = TransferValue(sink, fields, As::DWord)) return e;
  for (auto& field : devModeFields)
    if (fields & field.bit)
      if (auto e = TransferValue(sink, mode.*field.value, As::Short)) return e;
  if (fields & DM_FORMNAME)
    if (auto e = sink.Text(mode.formName)) return e;
  if (sink.IsStoring()) return 0;

  uint32_t skipped = 0;
  for (int left = std::popcount(fields & kSkippedFields); left; --left)
    if (auto e = TransferValue(sink, skipped, As::DWord)) return e;
  mode.fields = fields & kStoredFields;
  mode.formName = QMString::Left(mode.formName, kLongestFormName);
  NormalisePaper(mode);
  return 0;
}

constexpr Step<DEVMODE> kDevModeSteps[] = {call<transferFields>()};
constexpr RecordForm<DEVMODE> kDevModeForm{7, 0x700, 2, kDevModeSteps};

}  // namespace

DEVMODE ZeroedDevMode() {
  DEVMODE mode;
  mode.specVersion = 0;
  for (auto& field : devModeFields) mode.*field.value = 0;
  return mode;
}

void CopyPublicFields(DEVMODE& to, const DEVMODE& from) {
  const uint32_t fields = to.fields | (from.fields & kPublicFields);
  to.take(from);
  to.fields = fields;
}

DEVMODE WithoutPaper(DEVMODE mode) {
  mode.fields &= ~(DM_ORIENTATION | DM_PAPERSIZE | kPaperLengths | DM_FORMNAME);
  return mode;
}

DEVMODE CompleteDevMode(const PrinterInfo& printer, const DEVMODE& wanted) {
  DEVMODE mode = mergeSettings(printer.name, wanted);
  CopyPublicFields(mode, WithoutPaper(wanted));
  // Clients set sides and tray without their bits, so these always count.
  mode.fields |= DM_DUPLEX | DM_DEFAULTSOURCE;
  return mode;
}

// Codes from DMPAPER_USER on can mean any size, which only the lengths tell.
DEVMODE NormalisedCopy(DEVMODE mode) {
  if ((mode.fields & DM_PAPERSIZE) && mode.paperSize < DMPAPER_USER) dropPaperLengths(mode);
  return mode;
}

void NormalisePaper(DEVMODE& mode) {
  if (!(mode.fields & DM_PAPERSIZE)) {
    if ((mode.fields & kPaperLengths) != kPaperLengths) return;
    mode.paperSize = paperCodeOf(mode.paperWidth, mode.paperLength);
    mode.fields |= DM_PAPERSIZE;
  }
  if (mode.paperSize != DMPAPER_USER) dropPaperLengths(mode);
}

ErrorCode TransferDevMode(FieldSink& sink, DEVMODE& mode) {
  return sink.Records() ? Transfer(sink, mode, kDevModeForm) : transferFields(sink, mode);
}

}  // namespace vr
