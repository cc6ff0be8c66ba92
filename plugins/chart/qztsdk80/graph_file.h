// A graph's look as a text: its titles and attributes, without its data.
//
//   chart 1                                     the version
//   title Chart "Sales"                         a Title
//   Type 2 8                                    an attribute of the whole chart
//   Font.Title "Arial" 34 0 0                   of an object
//   Colour.Riser.3 255                          of a series, and so .Riser.3.2 of an element
//   Attribute700 1                              one without a name
//   # anything                                  a remark
//
// A value is the fields of its record. Texts stand in quotation marks and know \" \\ and \xHH. What a later
// version may add is left out when it is read.
#pragma once
#include <string>
#include <string_view>

namespace vr {
struct ChartGraph;
}

namespace vr::chartEngine {

std::string writeGraph(const ChartGraph&);
// Replaces titles and attributes. False, and the graph is as it was, if the text is no graph.
bool readGraph(std::string_view, ChartGraph&);

}  // namespace vr::chartEngine
