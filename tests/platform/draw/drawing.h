// Small drawings as text: one character a pixel.
#pragma once
#include <functional>
#include <string>

#include "platform/draw/bitmap.h"
#include "platform/draw/dc.h"

constexpr vr::Color kBlack = vr::rgb(0, 0, 0), kWhite = vr::rgb(255, 255, 255), kRed = vr::rgb(255, 0, 0),
                    kGreen = vr::rgb(0, 255, 0), kBlue = vr::rgb(0, 0, 255), kYellow = vr::rgb(255, 255, 0);

// # black, . white, r g b y, + anything else; a line a row.
std::string asText(const vr::Bitmap&);
std::string drawn(vr::Size, const std::function<void(vr::CDC&)>&);

vr::LOGFONT fontOf(std::string_view face, int32_t height);
