// Internal to this folder: creates a drawing of a part or an assembly from one of the host's
// templates. They are in the folder KSTEL_TARN2KS_TEMPLATE_PATH, or in etc/tarntools/templates of
// the installation. Their names are drwtemplate_mm_0.drw to drwtemplate_mm_15.drw, for different
// sizes of paper, and the same with "inch". Each template shows the assembly asmtemplate.asm, into
// which the model is put.
#pragma once

#include <string>

#include "host/interface/zem.h"

class dtarnTemplateDrawing {
 public:
  // Creates a drawing of the model. `name` is the name of the drawing without extension. If the
  // drawing can't be created, an error is reported and get() returns null.
  dtarnTemplateDrawing(ZemMdl model, const std::string& name);
  dtarnTemplateDrawing(const dtarnTemplateDrawing&) = delete;
  dtarnTemplateDrawing& operator=(const dtarnTemplateDrawing&) = delete;
  ~dtarnTemplateDrawing();  // removes the drawing from the session

  ZemMdl get() const { return isReady_ ? drawing_ : nullptr; }

 private:
  bool create(ZemMdl model, const std::string& name);

  ZemMdl drawing_ = nullptr;
  ZemMdl assembly_ = nullptr;
  bool isReady_ = false;
};

// There are 16 templates for drawings, for models of different sizes. `index` is the one that suits
// a model: 0 is for the smallest models, 15 for the largest. `scale` is the scale in which the
// drawing shows the model. It is 1 unless the model is too small or too large for all templates.
// Then either it or its inverse is a whole number, as in 117:1 or 1:25.
struct dtarnTemplateChoice {
  int index;
  double scale;
};
dtarnTemplateChoice dtarnDplDrawingTemplateChoose(double inches);
