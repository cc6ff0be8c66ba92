#pragma once
#include "designer/linking/link_set.h"

namespace vr {

class RDReportDefinition;

struct LinkTableChoice {
  std::vector<LinkBox*> removed;        // None of them is linked.
  std::vector<DBTableItemBase*> added;  // Tables that have no box yet.
  bool smartLink = false;               // The tables are to be linked automatically.
};

// "Choose Tables To Use In Visual Linking". It changes neither boxes nor links, but the user may add tables
// to the report there, and indexes. Nothing: he cancelled.
std::optional<LinkTableChoice> askForLinkTables(CWnd& parent, RDReportDefinition&, LinkSet&);

}  // namespace vr
