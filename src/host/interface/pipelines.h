// Pipelines: the pipes that connect components of an assembly.
#ifndef ZEM_PIPELINES_H
#define ZEM_PIPELINES_H

#include "host/interface/common.h"

// Describes what a pipeline joins and declares the calls that read pipelines.
// ZemAssemblyPipelinesCollect gives the pipelines of an assembly as model items, and the other
// functions each take one of these; ZemPipelineConnectionsGet also needs a component path and
// gives the connections of the two ends separately.
struct ZemPipelineConnection {
  int32_t type;  // ZEM_PIPE_…
  char16_t name[ZEM_NAME_SIZE];
  int32_t reserved[7];
};

enum ZemPipeConnectionType : int {
  ZEM_PIPE_FITTING = 3,
  ZEM_PIPE_CSYS = 25,
  ZEM_PIPE_POINT = 66,
  ZEM_PIPE_SEGMENT = 174,
};

// `type` takes 4 bytes, the name 64 and `reserved` 28, 96 in total; dropping `reserved` would
// change the size of the struct.
static_assert(sizeof(ZemPipelineConnection) == 96);

#endif
#ifdef ZEM_FUNCTION

ZEM_FUNCTION(ZemAssemblyPipelinesCollect, (ZemMdl, assembly), (ZemModelitem**, pipelines))
ZEM_FUNCTION(ZemPipelineColorGet, (const ZemModelitem*, pipeline), (ZemColor*, color))
ZEM_FUNCTION(ZemPipelineTessellationGet, (const ZemModelitem*, pipeline),
             (ZemTessellationInput, input), (ZemTessellation*, tessellation))
ZEM_FUNCTION(ZemPipelineLabelGet, (const ZemModelitem*, pipeline), (char16_t*, label))
ZEM_FUNCTION(ZemPipelineConnectionsGet, (const ZemModelitem*, pipeline),
             (const ZemAsmcomppath*, path), (ZemPipelineConnection**, from),
             (ZemPipelineConnection**, to))

#endif
