const viewerFile = { extension: ".qzv", hint: "holds this scene as glTF files, for viewers on WebGL." };
