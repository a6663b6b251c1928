#pragma once

#include "toolkit/report/errors.h"
