{
  "units": "mm",
  "components": [
    {"id": 1, "model": "body.prt"},
    {"id": 2, "model": "insert.prt", "at": [30, 0, 34]},
    {"id": 3, "model": "screw.prt", "at": [33, 15, 49], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]]},
    {"id": 4, "model": "screw.prt", "at": [33, 45, 49], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]]},
    {"id": 5, "model": "slide.asm", "at": [90, 0, 18]},
    {"id": 6, "model": "drive.asm", "at": [100, 30, 44], "axes": [[0, 1, 0], [0, 0, 1], [1, 0, 0]]}
  ],
  "views": [
    {"id": 1, "name": "FRONT", "axes": [[1, 0, 0], [0, 0, -1], [0, 1, 0]], "scale": 3, "at": [215, 317, 0]},
    {"id": 2, "name": "TOP", "scale": 3, "at": [215, 332, 0]},
    {"id": 3, "name": "CORNER", "scale": 3, "at": [235, 416, 0],
     "axes": [[0.707107, -0.408248, 0.57735], [0.707107, 0.408248, -0.57735], [0, 0.816497, 0.57735]]},
    {"id": 4, "name": "CORNER FROM AFAR", "scale": 2, "at": [175, 495, 0],
     "axes": [[0.707107, -0.408248, 0.57735], [0.707107, 0.408248, -0.57735], [0, 0.816497, 0.57735]]}
  ],
  "representations": [
    {"id": 1, "name": "WITHOUT SCREWS",
     "rules": {"3": "exclude", "4": "exclude", "5": {"representation": "WITHOUT SCREWS"}}},
    {"id": 2, "name": "WHAT MOVES", "others": "exclude", "rules": {"5": "include", "6": "include"}},
    {"id": 3, "name": "FROM AFAR",
     "rules": {"3": "exclude", "4": "exclude", "5": {"representation": "WITHOUT SCREWS"},
               "6/1": {"representation": "SHAFT ONLY"}, "6/2": "exclude"}}
  ],
  "explodes": [
    {"id": 1, "name": "APART", "moves": {
      "2": [25, 0, 0], "3": [50, 0, 0], "4": [50, 0, 0],
      "5": [130, 0, 0], "5/2": [-20, 0, 0], "5/3": [-40, 0, 0], "5/4": [-40, 0, 0],
      "6": [180, 0, 0], "6/2": [0, 70, 0]}}
  ],
  "sections": [
    {"id": 1, "name": "THROUGH THE SPINDLE", "at": [0, 30, 0], "axes": [[1, 0, 0], [0, 0, 1], [0, -1, 0]],
     "without": ["6"]}
  ],
  "styles": [{"id": 1, "name": "GLASS BODY", "rules": {"1": "transparent", "5/1": "transparent"}}],
  "looks": [
    {"id": 1, "name": "RED INSERTS",
     "overrides": [{"on": "2", "colour": [0.9, 0.1, 0.1]}, {"on": "5/2", "colour": [0.9, 0.1, 0.1]}]}
  ],
  "combined": [
    {"id": 1, "name": "Ready for work", "view": "CORNER", "representation": "Master Rep", "default": true},
    {"id": 2, "name": "In single parts", "view": "CORNER FROM AFAR", "explode": "APART"},
    {"id": 3, "name": "Cut open", "view": "FRONT", "representation": "WITHOUT SCREWS",
     "section": "THROUGH THE SPINDLE"},
    {"id": 4, "name": "Wear parts", "view": "CORNER", "style": "GLASS BODY", "look": "RED INSERTS"}
  ]
}
