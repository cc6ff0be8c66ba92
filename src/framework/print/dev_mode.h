// The settings of a printer, as reports keep them: values without a driver's private part.
#pragma once
#include "platform/print/printer.h"

namespace vr {

class FieldSink;

DEVMODE ZeroedDevMode();  // Settings that say nothing: all their numbers are 0.
void CopyPublicFields(DEVMODE& to, const DEVMODE& from);
DEVMODE WithoutPaper(DEVMODE);  // what stays in a report even if its printer cannot do it
// What the settings leave open comes from the printer; so does the paper, if it does not know theirs.
DEVMODE CompleteDevMode(const PrinterInfo&, const DEVMODE&);
DEVMODE NormalisedCopy(DEVMODE);  // without the lengths of a paper that has a code
void NormalisePaper(DEVMODE&);    // after reading: a code for lengths, and lengths only for DMPAPER_USER

// Writes or reads the settings, as a record of their own or in an archive.
ErrorCode TransferDevMode(FieldSink&, DEVMODE&);

}  // namespace vr
