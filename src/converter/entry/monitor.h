// Bits that select the converter's debug output. For example, the option "-vm 100" prints how each
// component is converted, and "-vm 110" also what the job does.
#pragma once

#include <cstdint>
#include <string>

#include "foundation/dpg/monitor.h"

enum dtarnMonitorBit : uint32_t {
  DTARN_MONITOR_START = 0x1,
  DTARN_MONITOR_JOB = 0x10,      // requests, loading, units and options of the host
  DTARN_MONITOR_SESSION = 0x20,  // models and windows that are removed from the host's session
  DTARN_MONITOR_CONTENT = 0x40,  // special features of the top assembly
  DTARN_MONITOR_FEATURE = 0x80,  // features of an assembly, and the components among them
  DTARN_MONITOR_ROUTE = 0x100,   // how each component is converted
  DTARN_MONITOR_PART = 0x200,    // a part's geometry, or that the depth limit excludes it
  DTARN_MONITOR_MATRIX = 0x400,  // positions of components and datums; cable segments
  DTARN_MONITOR_DRAWING = 0x800,
  DTARN_MONITOR_FACE = 0x1000,        // each face and quilt
  DTARN_MONITOR_DETAIL = 0x2000,      // annotations and their options
  DTARN_MONITOR_CURVE = 0x4000,       // each curve
  DTARN_MONITOR_DIMENSION = 0x10000,  // how the text of a dimension is composed
  DTARN_MONITOR_TEXTURE = 0x40000,    // textures, and complete dumps of faces
  DTARN_MONITOR_LAYER = 0x80000,      // why an item is shown or hidden
  DTARN_MONITOR_PARAMETER = 0x100000,
  DTARN_MONITOR_WELD = 0x200000,
  DTARN_MONITOR_COLOUR = 0x400000,           // colours of datums and cables, and symbols
  DTARN_MONITOR_STATE = 0x1000000,           // the contents of author states
  DTARN_MONITOR_PIPE = DTARN_MONITOR_STATE,  // the items that pipelines connect: shares that bit
};

// Prints lines to the debug log that concern one topic, such as monitorDetail("%d leaders\n",
// count). They only appear if the user has switched on the bit of this topic.
struct dtarnMonitorLine {
  dtarnMonitorBit bit;
  void operator()(const char* format, auto... arguments) const {
    dpgMonitor(DPG_MONITOR_APPLICATION, bit, format, arguments...);
  }
  void operator()(const std::string& line) const {
    dpgMonitor(DPG_MONITOR_APPLICATION, bit, "%s", line.c_str());
  }
};

inline constexpr dtarnMonitorLine monitorStart = {DTARN_MONITOR_START};
inline constexpr dtarnMonitorLine monitorJob = {DTARN_MONITOR_JOB};
inline constexpr dtarnMonitorLine monitorSession = {DTARN_MONITOR_SESSION};
inline constexpr dtarnMonitorLine monitorFeature = {DTARN_MONITOR_FEATURE};
inline constexpr dtarnMonitorLine monitorRoute = {DTARN_MONITOR_ROUTE};
inline constexpr dtarnMonitorLine monitorPart = {DTARN_MONITOR_PART};
inline constexpr dtarnMonitorLine monitorDrawing = {DTARN_MONITOR_DRAWING};
inline constexpr dtarnMonitorLine monitorDetail = {DTARN_MONITOR_DETAIL};
inline constexpr dtarnMonitorLine monitorDimension = {DTARN_MONITOR_DIMENSION};
inline constexpr dtarnMonitorLine monitorColour = {DTARN_MONITOR_COLOUR};
