/*
 * Collects the subreport objects of a report by walking its sections in order and keeping each
 * object that converts to one; without any, the list is empty.
 */
#include "viewer/subreports.h"

#include "client/ReportObject.h"
#include "client/ReportObjects.h"
#include "client/Section.h"
#include "client/Sections.h"

using namespace vr;

std::vector<client::SubreportObject> subreportsOf(const client::Report& report) {
  std::vector<client::SubreportObject> all;
  for (const client::Section& section : report.Sections())
    for (const client::Object& object : section.ReportObjects())
      if (const auto subreport = object.as<client::SubreportObject>()) all.push_back(subreport);
  return all;
}
