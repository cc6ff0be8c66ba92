// Whether a report still fits its database.
#pragma once
#include "platform/base/error.h"

namespace vr {

class RDReportDefinition;

struct DatabaseVerification {
  bool silently = false;       // These two are explained at DBVerifyManner.
  bool withoutAsking = false;  // A run sets it.
};

// Takes over what has changed in the tables of the report and its subreports, and tells the user.
ErrorCode VerifyDatabase(RDReportDefinition&, DatabaseVerification = {});
bool NeedsDatabaseVerification(RDReportDefinition&, bool& needed);  // Answers false if that cannot be told.
// Cubes named their levels differently when reports before version 8 were made. For such a report it offers a
// verification, until the user accepts it; a refusal answers error::userCancelled.
ErrorCode CheckOnOpen(RDReportDefinition&);
bool HasFieldsWithoutLevelNames(const RDReportDefinition&);

}  // namespace vr
