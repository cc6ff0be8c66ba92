// What a cancel leaves behind. A report asks for the values of its parameters until that is cancelled once;
// then its runs fail. After these calls the next run asks again.
#pragma once
#include "client/Report.h"

// Whether the failure of a run is the user's own cancel, which nobody needs to tell.
bool wasCancelled(const vr::client::Report&, const vr::client::Failure&);
// Call it after each export that has not failed: one that the user has cancelled does not fail either.
void afterExport(const vr::client::Report&);
