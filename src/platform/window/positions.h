// Places in a text: a program counts characters, and "\r\n" between lines; the toolkit counts units of
// UTF-16.
#pragma once
#include <string>
#include <string_view>

class QString;

namespace vr {

int toToolkit(const QString&, int characters);  // -1: the end
int fromToolkit(const QString&, int units);
std::string withLineEnds(const QString&);
QString withoutLineEnds(std::string_view);

}  // namespace vr
