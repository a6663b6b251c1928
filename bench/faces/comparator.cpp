// Tessellates the shapes with the open-source kernel.
#include <BRepMesh_IncrementalMesh.hxx>
#include <BRepTools.hxx>
#include <BRep_Tool.hxx>
#include <IMeshTools_Parameters.hxx>
#include <Poly_Triangulation.hxx>
#include <TopExp_Explorer.hxx>
#include <TopoDS.hxx>
#include <TopoDS_Face.hxx>

#include "shapes.h"

namespace {

// Copies the triangles that the mesher stored in the face. Nodes and triangles are numbered from 1
// there. A face without a stored mesh gives an empty list, which still takes its place in
// `BenchMesh::faces`.
std::vector<Corners> trianglesOf(const TopoDS_Face& face) {
  TopLoc_Location place;
  const Handle(Poly_Triangulation) mesh = BRep_Tool::Triangulation(face, place);
  std::vector<Corners> triangles;
  for (int i = 1; !mesh.IsNull() && i <= mesh->NbTriangles(); i++) {
    Corners corners;
    for (int k = 0; k < 3; k++) {
      const gp_Pnt p = mesh->Node(mesh->Triangle(i).Value(k + 1)).Transformed(place);
      corners[k] = {p.X(), p.Y(), p.Z()};
    }
    // Stored triangles follow the surface and ignore the orientation of the face. Swapping two
    // corners turns them round on a reversed face.
    if (face.Orientation() == TopAbs_REVERSED) std::swap(corners[1], corners[2]);
    triangles.push_back(corners);
  }
  return triangles;
}

}  // namespace

BenchMesh meshWithComparator(const TopoDS_Shape& shape, double chord) {
  IMeshTools_Parameters parameters;
  parameters.Deflection = chord;
  parameters.Angle = kEdgeAngle;
  // The mesher stores its triangles in the shape. Left there, those of an earlier run could be
  // reused, and the time would be meaningless.
  BRepTools::Clean(shape);
  BenchMesh mesh;
  const double start = processorTime();
  BRepMesh_IncrementalMesh mesher(shape, parameters);
  mesh.seconds = processorTime() - start;
  for (TopExp_Explorer faces(shape, TopAbs_FACE); faces.More(); faces.Next()) {
    mesh.faces.push_back(trianglesOf(TopoDS::Face(faces.Current())));
  }
  return mesh;
}
