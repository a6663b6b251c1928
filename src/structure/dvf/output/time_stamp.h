// Times as texts such as 20261224173000: year, month, day, hour, minute, second.
#pragma once

#include <ctime>
#include <string>

std::string dvfTimeStampNow();                     // the present local time
std::string dvfTimeStampFromTime(const tm& time);  // without a change of time zone
// Returns the time of the file's last change in UTC, or "" if there is no file.
std::string dvfTimeStampOfFile(const char* path);
