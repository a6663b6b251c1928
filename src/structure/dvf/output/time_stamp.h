// Times as texts such as 20261224173000: year, month, day, hour, minute, second.
#pragma once

#include <ctime>
#include <string>

std::string dvfTimeStampNow();                     // the present local time
std::string dvfTimeStampFromTime(const tm& time);  // without a change of time zone
// Returns the time at which the file was last changed, in UTC, or "" if there is no such file.
std::string dvfTimeStampOfFile(const char* path);
