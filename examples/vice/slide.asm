{
  "units": "mm",
  "components": [
    {"id": 1, "model": "jaw.prt"},
    {"id": 2, "model": "insert.prt", "at": [-6, 0, 16]},
    {"id": 3, "model": "screw.prt", "at": [-3, 15, 31], "axes": [[0, 1, 0], [0, 0, -1], [-1, 0, 0]]},
    {"id": 4, "model": "screw.prt", "at": [-3, 45, 31], "axes": [[0, 1, 0], [0, 0, -1], [-1, 0, 0]]}
  ],
  "representations": [{"id": 1, "name": "WITHOUT SCREWS", "rules": {"3": "exclude", "4": "exclude"}}]
}
