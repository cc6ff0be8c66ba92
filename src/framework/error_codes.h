// The errors of the framework, as named in res/. To be replaced by the generated errors.h.
#pragma once
#include "platform/base/error.h"

namespace vr::error {

// Names the numbers by which the framework reports failures; success is 0, so no error may have
// that value. The distances from fileError matter: QMErrorFromFileCause adds a file exception's
// cause to it, so that cause 2, a file not found, gives 14529 + 2 = 14531.
inline constexpr ErrorCode unknownFaceName{14405}, fileError{14529}, dosError{14530}, fileNotFound{14531},
    invalidDirectory{14532}, tooManyOpenFiles{14533}, accessDenied{14534}, invalidFileHandle{14535},
    invalidSeek{14538}, fileInUse{14540}, fileLocked{14541}, diskFull{14542}, endOfFile{14543},
    fileAlreadyExists{14561}, noMoreFiles{14562}, invalidTlvRecord{14563}, invalidReportSchema{14564},
    recordNotFound{14565}, readPastEndOfRecord{14566}, notImplemented{14593}, memoryFull{14594},
    systemResourcesLow{14595}, notSupported{14596}, userCancelled{14597}, unsupportedVersion{14598},
    archiveError{14657}, archiveEndOfFile{14660}, archiveBadIndex{14662}, archiveBadClass{14663},
    archiveBadSchema{14664}, oleError{14667}, libraryBindFailed{14721}, libraryLoadFailed{14722},
    libraryUnusable{14723}, unrecognizedBitmapFormat{14849};

}  // namespace vr::error
