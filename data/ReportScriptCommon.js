// A click on a figure opens its 3-D file, and a bar below the figure says what that needs.
// The script of the report's kind defines viewerFile: { extension, hint }.
function showViewer(baseName, width, height, imageType, title, relativePath) {
  const address = path => path.split("/").map(encodeURIComponent).join("/");
  const figure = document.getElementById(baseName);
  let bar = figure.querySelector(".ViewerBar");
  if (!bar) {
    bar = figure.appendChild(document.createElement("div"));
    bar.className = "ViewerBar";
    bar.style.maxWidth = width + "px";
    const close = bar.appendChild(document.createElement("img"));
    close.src = address(relativePath + "Close3DViewer.png");
    close.alt = "Close";
    close.onclick = () => bar.remove();
    const link = bar.appendChild(document.createElement("a"));
    link.href = address(baseName + viewerFile.extension);
    link.title = title;
    link.textContent = baseName + viewerFile.extension;
    bar.append(" " + viewerFile.hint);
  }
  bar.querySelector("a").click();
}
